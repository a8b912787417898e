/*
 * Places a buff area at the aimed position. PrepareRelatesData registers the area template for
 * pooling, and ApplySkill takes an instance from that pool and gives it the user, the skill, the
 * level and the timing. The buff isn't applied here.
 */
#include "core/skills/SimpleAreaBuffSkill.h"

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SimpleAreaBuffSkill::Describe(ClassInfo<SimpleAreaBuffSkill> &c)
{
	c.Base<BaseAreaSkill>();
	c.Fields<&SimpleAreaBuffSkill::areaBuffEntity, &SimpleAreaBuffSkill::buff>();
}

void SimpleAreaBuffSkill::PrepareRelatesData()
{
	BaseAreaSkill::PrepareRelatesData();
	GameInstance::AddPoolingObjects({dynamic_cast<PoolDescriptor *>(areaBuffEntity.Get())});
}

void SimpleAreaBuffSkill::ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand,
									 const CharacterItem *weapon, int hitIndex, DamageAmounts damageAmounts,
									 std::optional<Vector3> aimPosition)
{
	auto *area = PoolSystem::GetInstance<IAreaBuffEntity>(dynamic_cast<PoolDescriptor *>(areaBuffEntity.Get()),
														  GetAreaPosition(skillUser, skillLevel, aimPosition),
														  skillUser.GetSummonRotation());
	// Without an instance the skill has no effect. The area receives the skill itself rather than
	// a copy of the buff, so the skill must outlive the area's use of it.
	if (area)
		area->Setup(skillUser, *this, skillLevel, areaDuration.GetAmount(skillLevel),
					applyDuration.GetAmount(skillLevel));
}

}
