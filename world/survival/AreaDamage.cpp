#include "world/survival/AreaDamage.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "core/rules/DamageElement.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/survival/SunEntity.h"
#include "world/survival/SurvivalCosts.h"

namespace Talvaro
{

void AreaDamage::Describe(ClassInfo<AreaDamage> &c)
{
	c.Base<Component>();
	c.Fields<&AreaDamage::destroyBuildings, &AreaDamage::damageAnimals, &AreaDamage::damageElement,
			 &AreaDamage::dayDamageAmount, &AreaDamage::nightDamageAmount, &AreaDamage::damageInterval>();
}

void AreaDamage::OnTriggerEnter(const TriggerEvent &event)
{
	auto *player = event.object ? event.object->Get<BasePlayerCharacterEntity>() : nullptr;
	if (!player || !player->IsServer())
		return;
	auto visitor = std::ranges::find(visitors, event.object, &Visitor::object);
	if (visitor == visitors.end())
		visitor = visitors.insert(visitor, {.object = event.object, .player = player});
	++visitor->overlaps;
}

void AreaDamage::OnTriggerExit(const TriggerEvent &event)
{
	const auto visitor = std::ranges::find(visitors, event.object, &Visitor::object);
	if (visitor != visitors.end() && --visitor->overlaps == 0)
		visitors.erase(visitor);
}

LayerMask AreaDamage::TriggerLayers() const
{
	const GameInstance *game = GameInstance::Singleton();
	return game ? static_cast<LayerMask>(game->characterLayer.Mask()) : 0;
}

void AreaDamage::OnUpdate()
{
	for (Visitor &visitor : visitors)
		if ((visitor.elapsed += DeltaTime()) > damageInterval)
		{
			visitor.elapsed = 0.0f;
			if (visitor.player && !visitor.player->IsDead())
				Tire(*visitor.player);
		}
}

void AreaDamage::Tire(BasePlayerCharacterEntity &player) const
{
	const SunEntity *sun = SunEntity::Find(App());
	if (!sun)
		return;
	DamageElement *element = damageElement ? damageElement : GameInstance::Singleton()->DefaultDamageElement();
	const auto amount = static_cast<float>(sun->isDay ? dayDamageAmount : nightDamageAmount);
	AddFatigue(player, TruncateToInt(element->GetDamageReducedByResistance(player, amount)));
}

}
