#include "entity/combat/SafeArea.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

namespace
{

void CountSafeArea(const TriggerEvent &touch, int change)
{
	const SceneObject *object = touch.object;
	if (auto *entity = object ? object->Get<BaseGameEntity>() : nullptr)
		entity->enteredSafeAreas += change;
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
	CountSafeArea(touch, 1);
}
void SafeArea::OnTriggerExit(const TriggerEvent &touch)
{
	CountSafeArea(touch, -1);
}
LayerMask SafeArea::TriggerLayers() const
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? static_cast<LayerMask>(game->characterLayer.Mask()) : AllLayers;
}
}
