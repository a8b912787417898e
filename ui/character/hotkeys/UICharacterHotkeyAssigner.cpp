/*
 * Lists the skills and items that fit one hotkey slot and asks for the chosen one to be assigned
 * to it. Setup has to name the slot before Show, which opens only with a slot and a local player;
 * OnShowing relies on both. A choice is checked once more, sent through the slot's RequestAssign,
 * and the list is hidden whether or not a request went out.
 */
#include "ui/character/hotkeys/UICharacterHotkeyAssigner.h"

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/skills/BaseSkill.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICharacterHotkeyAssigner::Describe(ClassInfo<UICharacterHotkeyAssigner> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterHotkeyAssigner::uiCharacterSkillPrefab, &UICharacterHotkeyAssigner::uiCharacterSkillContainer,
			 &UICharacterHotkeyAssigner::uiCharacterItemPrefab, &UICharacterHotkeyAssigner::uiCharacterItemContainer>();
	c.Methods<&UICharacterHotkeyAssigner::OnClickUnAssign>();
}

void UICharacterHotkeyAssigner::Setup(UICharacterHotkey *slot)
{
	uiCharacterHotkey = slot;
}

UICharacterHotkey *UICharacterHotkeyAssigner::Slot() const
{
	return uiCharacterHotkey;
}

void UICharacterHotkeyAssigner::Show()
{
	// Set on each call, before either list is filled or cleared, so that the containers' existing
	// children survive both.
	skills.List().doNotRemoveContainerChildren = true;
	items.List().doNotRemoveContainerChildren = true;
	if (LocalPlayerCharacter() && uiCharacterHotkey)
		return UIBase::Show();
	// When it can't open, entries from an earlier showing are dropped, since they may belong to
	// another slot or character.
	skills.Clear();
	items.Clear();
	Hide();
}

void UICharacterHotkeyAssigner::OnClickUnAssign()
{
	if (uiCharacterHotkey)
		uiCharacterHotkey->RequestAssign(HotkeyType::None, {});
	Hide();
}

void UICharacterHotkeyAssigner::OnShowing()
{
	// After the selection has changed, so that hiding can undo it.
	Listen(skills.OnSelected(), &UICharacterHotkeyAssigner::OnSelectCharacterSkill);
	Listen(items.OnSelected(), &UICharacterHotkeyAssigner::OnSelectCharacterItem);

	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// Neither the slot nor the player is checked here, because Show has just done so. Opening this
	// by another way than Show would need the same checks.
	const UICharacterHotkey &slot = *uiCharacterHotkey;
	using Skill = SkillLevels::Entry;
	// The levels come from the cache, as they do in the slot's UpdateData, so what is offered here
	// is what the slot can show.
	skills.Fill(SkillLevels(player->Caches().Skills),
				{.key = [](const Skill &skill) { return skill.first->DataId(); },
				 .filter = [&](const Skill &skill)
				 { return skill.second >= UICharacterSkill::MinUsableLevel && slot.CanAssignSkill(skill.first); },
				 .bind = [&](UICharacterSkill &ui, const Skill &skill, int)
				 { ui.ShowSkill(*skill.first, skill.second, player); }});
	using Record = Shared<CharacterItem>;
	items.Fill(player->NonEquipItems(),
			   {.key = [](const Record &item) { return item->id; },
				.filter = [&](const Record &item) { return slot.CanAssignCharacterItem(item); },
				.bind =
					[&](UICharacterItem &ui, const Record &item, int index) {
						ui.Setup({item, item->level, InventoryType::NonEquipItems}, player, index);
					}});
}

void UICharacterHotkeyAssigner::OnSelectCharacterSkill(UICharacterSkill &ui)
{
	// The slot may be gone or the skill no longer available since the list was filled, so both are
	// tested again.
	if (uiCharacterHotkey && uiCharacterHotkey->CanAssignSkill(ui.Skill()))
		uiCharacterHotkey->RequestAssign(HotkeyType::Skill, ui.Skill()->Id());
	Hide();
}

void UICharacterHotkeyAssigner::OnSelectCharacterItem(UICharacterItem &ui)
{
	// The item may have been used up since the list was made.
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// The item is looked up again by its id instead of trusting the entry's record. Without a
	// player the location is an empty one and nothing is requested.
	const ItemLocation location = player ? LocateItem(*player, ui.GetCharacterItem()->id) : ItemLocation();
	if (uiCharacterHotkey && NotEmptySlot(location.item))
		uiCharacterHotkey->RequestAssign(HotkeyType::Item, location.item->id);
	Hide();
}

}
