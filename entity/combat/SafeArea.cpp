#include "entity/combat/SafeArea.h"

#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

namespace
{

void SetInSafeArea(const TriggerEvent &touch, bool value)
{
	const SceneObject *object = touch.object;
	if (auto *entity = object ? object->Get<BaseGameEntity>() : nullptr)
		entity->isInSafeArea = value;
}

}

void SafeArea::Describe(ClassInfo<SafeArea> &c)
{
	c.Base<Component>();
}
void SafeArea::OnCreate()
{
	Self().SetLayer(Layers::IgnoreRaycasts);
}
void SafeArea::OnTriggerEnter(const TriggerEvent &touch)
{
	SetInSafeArea(touch, true);
}
void SafeArea::OnTriggerExit(const TriggerEvent &touch)
{
	SetInSafeArea(touch, false);
}

}
