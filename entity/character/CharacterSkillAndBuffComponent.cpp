#include "entity/character/CharacterSkillAndBuffComponent.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "character/inventory/Inventory.h"
#include "core/rules/BaseGameplayRule.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/character/TickPhases.h"

namespace Talvaro
{

namespace
{

// A random amount of the range, after the character's resistance and armor. Never negative.
float RollBuffDamage(BaseCharacterEntity &character, const DamageElement *element, MinMaxFloat range)
{
	return std::max(character.CurrentGameplayRule()->GetDamageReducedByResistance(character, range.Random(), element),
					0.0f);
}

// Adds a part of what a buff restores or a debuff takes. A negative amount takes nothing: it only offsets what the same
// applier takes otherwise. Both kinds lower fatigue, and a negative amount raises it.
void AddRecovery(const CharacterBuff &buff, float part, CharacterRecoveryData &data)
{
	const BuffValues &values = buff.GetValues();
	const bool isDebuff = buff.type == BuffType::SkillDebuff;
	const auto add = [&](int value, float &recoverying, float &decreasing)
	{
		const float amount = part * static_cast<float>(value);
		(amount > 0.0f && !isDebuff ? recoverying : decreasing) += amount;
	};
	add(values.recoveryHp, data.recoveryingHp, data.decreasingHp);
	add(values.recoveryMp, data.recoveryingMp, data.decreasingMp);
	add(values.recoveryFood, data.recoveryingFood, data.decreasingFood);
	add(values.recoveryWater, data.recoveryingWater, data.decreasingWater);
	const float fatigue = -part * static_cast<float>(values.recoveryPirodo);
	(fatigue > 0.0f ? data.recoveryingPirodo : data.decreasingPirodo) += fatigue;
}
}

void CharacterSkillAndBuffComponent::Describe(ClassInfo<CharacterSkillAndBuffComponent> &c)
{
	c.Base<Component>();
}

void CharacterSkillAndBuffComponent::ApplyInstantBuff(BaseCharacterEntity &character, const CharacterBuff &buff)
{
	CharacterRecoveryData data;
	for (const auto &[element, range] : buff.GetDamageOverTimes())
		data.decreasingHp += RollBuffDamage(character, element, range);
	AddRecovery(buff, 1.0f, data);
	data.Apply(character, buff.BuffApplier());
	character.ValidateRecovery(buff.BuffApplier());
}

void CharacterSkillAndBuffComponent::EntityOnSetup(NetworkSetup &)
{
	SetComponentEnabled(IsServer());
	clock = &App().clock;
	interval = SkillBuffUpdateDuration * App().Get<TickPhases<CharacterSkillAndBuffComponent>>().Next();
}

void CharacterSkillAndBuffComponent::EntityUpdate()
{
	if (!clock || CacheEntity().IsDead())
	{
		updatingTime = 0.0f;
		return;
	}
	// Frames with pending changes count too: otherwise a client could hold its debuffs by moving items every frame.
	updatingTime += clock->UnscaledDeltaTime();
	if (updatingTime >= interval)
		Tick(std::exchange(updatingTime, 0.0f));
}

void CharacterSkillAndBuffComponent::Tick(float elapsed)
{
	interval = SkillBuffUpdateDuration;
	UpdateSummons(elapsed);
	UpdateSkillUsages(elapsed);
	UpdateItemLocks(elapsed);
	UpdateBuffs(elapsed);
}

void CharacterSkillAndBuffComponent::UpdateSummons(float elapsed)
{
	BaseCharacterEntity &character = CacheEntity();
	Records<CharacterSummon> &summons = character.Summons();
	for (int i = summons.Count() - 1; i >= 0; --i)
	{
		const Shared<CharacterSummon> summon = summons[i];
		if (summon->ShouldRemove())
		{
			summons.RemoveAt(i);
			summon->UnSummon(character);
			continue;
		}
		summon->Update(elapsed);
		summons.Dirty(i);
	}
}

void CharacterSkillAndBuffComponent::UpdateSkillUsages(float elapsed)
{
	Records<CharacterSkillUsage> &usages = CacheEntity().SkillUsages();
	for (int i = usages.Count() - 1; i >= 0; --i)
	{
		if (usages[i]->ShouldRemove())
		{
			usages.RemoveAt(i);
			continue;
		}
		usages[i]->Update(elapsed);
		usages.Dirty(i);
	}
}

void CharacterSkillAndBuffComponent::UpdateItemLocks(float elapsed)
{
	ItemList &items = CacheEntity().NonEquipItems();
	for (int i = items.Count() - 1; i >= 0; --i)
		if (items[i]->IsLock())
		{
			items[i]->Update(elapsed);
			items.Dirty(i);
		}
}

void CharacterSkillAndBuffComponent::UpdateBuffs(float elapsed)
{
	BaseCharacterEntity &character = CacheEntity();
	Records<CharacterBuff> &buffs = character.Buffs();
	std::erase_if(recoveryBuffs, [](const ApplierRecovery &entry) { return !entry.applier; });
	// Death clears the list, and a listener of the damage may shorten it.
	for (int i = buffs.Count() - 1; i >= 0 && !character.IsDead(); i = std::min(i, buffs.Count()) - 1)
	{
		const Shared<CharacterBuff> buff = buffs[i];
		if (buff->ShouldRemove())
		{
			buffs.RemoveAt(i);
			continue;
		}
		const float lasted = std::min(elapsed, buff->buffRemainsDuration);
		buff->Update(elapsed);
		buffs.Dirty(i);
		if (buff->GetDuration() > 0.0f)
			ApplyOverTime(*buff, lasted);
	}
}

void CharacterSkillAndBuffComponent::ApplyOverTime(const CharacterBuff &buff, float elapsed)
{
	BaseCharacterEntity &character = CacheEntity();
	const BuffValues &values = buff.GetValues();
	IGameEntity *applier = buff.BuffApplier();
	CharacterRecoveryData &data = RecoveryDataOf(applier);
	const float part = elapsed / values.duration;
	for (const auto &[element, range] : values.damageOverTimes)
		data.decreasingHp += RollBuffDamage(character, element, range) * part;
	AddRecovery(buff, part, data);
	data.Apply(character, applier);
	character.ValidateRecovery(applier);
}

CharacterRecoveryData &CharacterSkillAndBuffComponent::RecoveryDataOf(IGameEntity *applier)
{
	if (!applier)
		return nonApplierRecoveryBuff;
	for (ApplierRecovery &entry : recoveryBuffs)
		if (entry.applier == applier)
			return entry.data;
	return recoveryBuffs.emplace_back(ApplierRecovery{applier, {}}).data;
}

}
