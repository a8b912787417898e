/*
 * Turns a character's flat list of summons into stacks and fills the window with one entry per
 * stack. UpdateData keeps the character, lets StackSummons build the groups and hands them to the
 * list, whose bind step sets up the entries.
 */
#include "ui/character/summons/UICharacterSummons.h"

#include <algorithm>

#include "character/records/CharacterSummon.h"

namespace Talvaro
{

namespace
{

struct SummonStack
{
	Shared<CharacterSummon> first;
	int index = 0; // of `first` in the character's list
	std::vector<Shared<CharacterSummon>> others = {};
};

// Pets go to the front and do not stack, so two pets end up in reverse order. Summons of skills A,
// B, A and then a pet give three stacks: the pet, A with one other, and B.
std::vector<SummonStack> StackSummons(ICharacterData &character)
{
	std::vector<SummonStack> stacks;
	for (int i = 0; i < character.Summons().Count(); ++i)
	{
		const Shared<CharacterSummon> summon = character.Summons()[i];
		const auto isSameSkill = [&](const SummonStack &stack)
		{
			return summon->type == SummonType::Skill && stack.first->type == SummonType::Skill &&
				   stack.first->dataId == summon->dataId;
		};
		if (const auto stack = std::ranges::find_if(stacks, isSameSkill); stack != stacks.end())
			stack->others.push_back(summon);
		else
			stacks.insert(summon->type == SummonType::Pet ? stacks.begin() : stacks.end(), {summon, i});
	}
	return stacks;
}

}

void UICharacterSummons::Describe(ClassInfo<UICharacterSummons> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterSummons::uiCharacterSummonPrefab, &UICharacterSummons::uiCharacterSummonContainer,
			 &UICharacterSummons::uiSummonDialog, &UICharacterSummons::listEmptyObject>();
}

void UICharacterSummons::UpdateData(CharacterRef value)
{
	character = std::move(value);
	const auto bind = [this](UICharacterSummon &ui, const SummonStack &stack, int)
	{
		// Setup empties the entry's stack, so it has to come before the others are added.
		ui.Setup(stack.first, character, stack.index);
		for (const Shared<CharacterSummon> &other : stack.others)
			ui.AddStackingEntry(other);
	};
	// A stack is known by its first summon; once that one is gone, the next summon's id becomes
	// the key.
	summons.Fill(character ? StackSummons(*character) : std::vector<SummonStack>(),
				 {.key = [](const SummonStack &stack) { return stack.first->objectId; }, .bind = bind});
	SetActive(listEmptyObject, summons.IsEmpty());
}

}
