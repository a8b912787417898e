#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Casts a skill that the user needn't have learned. UseItem does nothing: casting is a separate request.
class SkillItem : public BaseItem, public ISkillItem, public IUsableItem, public ICustomAimController
{
public:
	static void Describe(ClassInfo<SkillItem> &c);

	BaseSkill *usingSkill = nullptr;
	std::int16_t usingSkillLevel = 0;

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SKILL); }
	ItemType GetItemType() const override { return ItemType::Skill; }
	BaseSkill *UsingSkill() const override { return usingSkill; }
	std::int16_t UsingSkillLevel() const override { return usingSkillLevel; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override {}

	bool HasCustomAimControls() const override;
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	void FinishAimControls(bool isCancel) override;

	void PrepareRelatesData() override;
};

}
