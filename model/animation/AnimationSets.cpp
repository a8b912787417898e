#include "model/animation/AnimationSets.h"

#include "core/items/WeaponType.h"
#include "core/skills/BaseSkill.h"
#include "engine/visual/animation/AnimationTraits.inl"

namespace Talvaro
{

namespace
{

struct SlotNames
{
	std::string placeholder, field;
};

const SlotNames &NamesOfSlot(int slot)
{
	static const std::vector<SlotNames> table = []
	{
		std::vector<SlotNames> names;
		const auto add = [&](const std::string &placeholder, std::string field)
		{
			field[0] = static_cast<char>(std::tolower(field[0]));
			names.push_back({"__" + placeholder, field + "Clip"});
		};
		for (const std::string set : {"", "Sprint", "Crouch", "Crawl", "Swim"})
		{
			if (set != "Sprint")
				add(set + "Idle", set + "Idle");
			const std::string move = set == "Sprint" ? set : set + "Move";
			add(move + "Forward", move);
			for (const char *direction :
				 {"Backward", "Left", "Right", "ForwardLeft", "ForwardRight", "BackwardLeft", "BackwardRight"})
				add(move + direction, move + direction);
		}
		for (const char *single : {"Jump", "Fall", "Hurt", "Dead", "Action", "CastSkill"})
			add(single, single);
		return names;
	}();
	return table[slot];
}

template <class T> void DescribeCommonAnimations(ClassInfo<T> &c)
{
	for (int slot = 0; slot < ClipSlot::MovementCount; ++slot)
		c.Field(ClipSlot::FieldName(slot).c_str(), ElementOf(&T::clips, slot));
	c.template Fields<&T::moveAnimSpeedRate, &T::sprintAnimSpeedRate, &T::crouchMoveAnimSpeedRate,
					  &T::crawlMoveAnimSpeedRate, &T::swimMoveAnimSpeedRate, &T::rightHandAttackAnimations,
					  &T::leftHandAttackAnimations, &T::rightHandReloadAnimation, &T::leftHandReloadAnimation>();
}

}

const std::string &ClipSlot::PlaceholderName(int slot)
{
	return NamesOfSlot(slot).placeholder;
}

const std::string &ClipSlot::FieldName(int slot)
{
	return NamesOfSlot(slot).field;
}

void WeaponAnimations::Describe(ClassInfo<WeaponAnimations> &c)
{
	c.Fields<&WeaponAnimations::weaponType>();
	DescribeCommonAnimations(c);
}

void DefaultAnimations::Describe(ClassInfo<DefaultAnimations> &c)
{
	DescribeCommonAnimations(c);
	c.Fields<&DefaultAnimations::skillCastClip, &DefaultAnimations::playSkillCastClipAllLayers,
			 &DefaultAnimations::skillActivateAnimation>();
}

void SkillAnimations::Describe(ClassInfo<SkillAnimations> &c)
{
	c.Fields<&SkillAnimations::skill, &SkillAnimations::castClip, &SkillAnimations::playCastClipAllLayers,
			 &SkillAnimations::activateAnimationType, &SkillAnimations::activateAnimation>();
}

}
