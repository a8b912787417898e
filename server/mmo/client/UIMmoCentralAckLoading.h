#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro::MMO
{

// Shows a busy indicator while a request to the central server awaits its response. It persists across scenes, and a
// duplicate destroys itself.
class UIMmoCentralAckLoading : public Component
{
public:
	static void Describe(ClassInfo<UIMmoCentralAckLoading> &c);
	static UIMmoCentralAckLoading *Singleton();

	Ref<SceneObject> rootObject; // a child: the component itself must keep running

	void UpdateUI(); // runs twice a second

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	double lastUpdateTime = 0.0; // unscaled
};

}
