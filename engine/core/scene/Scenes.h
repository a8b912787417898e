#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

class Application;

// A scene being loaded: poll it, or wait for it with co_await.
class SceneLoad
{
public:
	float Progress() const { return state ? state->progress : 1.0f; }
	bool IsDone() const { return !state || state->done; }
	bool HasFailed() const { return state && state->failed; } // there is no such scene: the old one stays
	const std::string &SceneName() const { return state->name; }

	auto Await(Detail::RoutineState &waiting) const { return routine.Await(waiting); }

private:
	friend class Scenes;
	struct State
	{
		std::string name;
		float progress = 0.0f;
		bool done = false;
		bool failed = false;
	};
	std::shared_ptr<State> state;
	Routine routine;
};

// The scene of one peer, and the objects that outlive it.
class Scenes
{
public:
	explicit Scenes(Application &app);
	~Scenes();

	// Replaces the scene, over several frames. The old objects are destroyed, except for kept ones; then all creation
	// steps of the new ones run in one frame, then their start steps. Loading another scene meanwhile takes its place.
	SceneLoad Load(std::string name);
	// The same within the call; from a last step of the scene that goes, in the next frame.
	bool LoadNow(const std::string &name);
	// Leaves an empty scene.
	void Unload();

	const std::string &ActiveName() const { return activeName; }
	Event<const std::string &> onChanged; // with the new name, when creation steps have run

	// Keeps a root object (and what is below it) across scene changes.
	void Keep(SceneObject &object);

	// All root objects, kept ones first.
	const std::vector<SceneObject *> &Roots() const { return roots; }

	// Active objects only, unless said otherwise.
	SceneObject *Find(std::string_view name, bool includeInactive = false) const;
	std::vector<SceneObject *> FindByTag(std::string_view tag) const; // "Untagged": those without one
	template <class T> std::vector<T *> All(bool includeInactive = false) const
	{
		std::vector<T *> result;
		for (const SceneObject *root : roots)
			root->VisitBelow<T>(includeInactive, [&](T *found) { return result.push_back(found), false; });
		return result;
	}
	template <class T> T *First(bool includeInactive = false) const
	{
		T *result = nullptr;
		for (const SceneObject *root : roots)
			if (root->VisitBelow<T>(includeInactive, [&](T *found) { return (result = found) != nullptr; }))
				break;
		return result;
	}

private:
	friend class SceneObject;
	friend class Application;
	friend class SceneSteps;

	Routine LoadRoutine(std::shared_ptr<SceneLoad::State> state);
	void Replace(std::vector<SceneObject *> objects, const std::string &name);
	void Clear();
	void EndAll();

	Application &app;
	std::string activeName;
	std::vector<SceneObject *> roots; // owned
	std::shared_ptr<SceneLoad::State> loading;
	bool isClearing = false; // the last steps of the old scene run: what they make goes with it
};

}
