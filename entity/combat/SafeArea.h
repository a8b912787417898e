#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/base/IUnHittable.h"

namespace Talvaro
{

class Application;

// A trigger volume in which entities take no damage. Needs a trigger collider on the same object.
class SafeArea : public Component, public TriggerListener, public IUnHittable
{
public:
	static void Describe(ClassInfo<SafeArea> &c);

	void OnTriggerEnter(const TriggerEvent &touch) override;
	void OnTriggerExit(const TriggerEvent &touch) override;
	LayerMask TriggerLayers() const override; // characters only: each burning campfire is a safe area

protected:
	void OnCreate() override;
	void OnDestroy() override;

private:
	std::vector<Ref<SceneObject>> touching; // once for each collider; a destroyed area receives no exits
};

// Whether there is a safe area within a metre. BaseGameEntity::IsInSafeArea is cheaper, but late for whoever has just
// appeared.
bool LiesInSafeArea(Application &app, Vector3 position);
}
