#include "core/items/SkillItem.h"

#include "core/game/GameInstance.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SkillItem::Describe(ClassInfo<SkillItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&SkillItem::usingSkill, &SkillItem::usingSkillLevel>();
}

bool SkillItem::HasCustomAimControls() const
{
	return usingSkill && usingSkill->HasCustomAimControls();
}

std::optional<Vector3> SkillItem::UpdateAimControls(Vector2 aimAxes, short skillLevel)
{
	return usingSkill ? usingSkill->UpdateAimControls(aimAxes, usingSkillLevel) : std::nullopt;
}

void SkillItem::FinishAimControls(bool isCancel)
{
	if (usingSkill)
		usingSkill->FinishAimControls(isCancel);
}

void SkillItem::PrepareRelatesData()
{
	GameInstance::AddSkills({usingSkill});
}

}
