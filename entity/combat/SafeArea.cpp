#include "entity/combat/SafeArea.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/combat/CombatQueries.h"

namespace Talvaro
{

namespace
{

void CountSafeArea(const SceneObject *object, int change)
{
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
	touching.push_back(touch.object);
	CountSafeArea(touch.object, 1);
}
void SafeArea::OnTriggerExit(const TriggerEvent &touch)
{
	touching.erase(std::ranges::find(touching, touch.object));
	CountSafeArea(touch.object, -1);
}
void SafeArea::OnDestroy()
{
	for (const Ref<SceneObject> &object : touching)
		CountSafeArea(object, -1);
}
LayerMask SafeArea::TriggerLayers() const
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? static_cast<LayerMask>(game->characterLayer.Mask()) : AllLayers;
}

bool LiesInSafeArea(Application &app, Vector3 position)
{
	const QueryResults hits = OverlapObjects(app, position, 1.0f, MaskOf(Layers::IgnoreRaycasts));
	return std::ranges::any_of(hits, [](const QueryHit &hit) { return hit.Object()->Get<SafeArea>() != nullptr; });
}
}
