#pragma once

#include "engine/core/scene/Application.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// The single instance of a component class that survives scene loads, per peer.
template <class T> class PersistentSingleton
{
public:
	static T *Get() { return Application::Current().Get<PersistentSingleton>().instance; }

	// Call from OnCreate. Makes `candidate` the instance and its root object persistent; if there is an instance
	// already, destroys the candidate's object and returns false.
	static bool Claim(T &candidate)
	{
		Ref<T> &instance = candidate.App().template Get<PersistentSingleton>().instance;
		if (instance)
		{
			candidate.Self().Destroy();
			return false;
		}
		instance = &candidate;
		candidate.App().scenes.MakePersistent(candidate.Self().Root());
		return true;
	}

private:
	Ref<T> instance;
};

}
