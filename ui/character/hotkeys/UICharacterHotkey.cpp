/*
 * Resolves a hotkey record into the skill or item that the local player has now, shows it, and
 * uses or aims it. UpdateData does the lookup and keeps the outcome in the using fields, isAttack
 * and aimController, which the click and aim methods read without another lookup. OnClickUse
 * either makes this the aiming slot, which UICharacterHotkeys holds for all slots, or calls Use,
 * which passes the id to the player's controller. Assigning is separate: the CanAssign methods
 * test candidates against the bar's filters, and RequestAssign sends a request without touching
 * the slot's own data.
 */
#include "ui/character/hotkeys/UICharacterHotkey.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/ItemHotkeys.h"
#include "character/stats/CharacterDataCache.h"
#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "core/util/GenericUtils.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/hotkeys/UICharacterHotkeyAssigner.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/items/UICharacterItemDragHandler.h"
#include "ui/character/skills/UICharacterSkill.h"
#include "ui/character/skills/UICharacterSkillDragHandler.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/SubView.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro
{

namespace
{

// The copy fills the slot and lies beneath the slot's own widgets.
template <class Entry> void EnsureSlotEntry(Ref<Entry> &entry, const Entry *prefab, SceneObject &slot)
{
	// An entry that is already there is kept, so UpdateData can call this on each change and still
	// make at most one copy.
	if (entry || !prefab)
		return;
	entry = &Instantiate(*prefab, {.parent = &slot});
	GenericUtils::SetAndStretchToParentSize(&entry->Self(), &slot);
	entry->Self().SetSiblingIndex(0);
}

}

void UICharacterHotkey::Describe(ClassInfo<UICharacterHotkey> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterHotkey::key, &UICharacterHotkey::uiCharacterHotkeyAssigner,
			 &UICharacterHotkey::uiCharacterSkill, &UICharacterHotkey::uiCharacterItem, &UICharacterHotkey::objectEmpty,
			 &UICharacterHotkey::objectEquipped, &UICharacterHotkey::objectAiming>();
	c.Methods<&UICharacterHotkey::OnClickUse, &UICharacterHotkey::OnClickAssign>();
}

void UICharacterHotkey::Setup(UICharacterHotkeys *owner, UICharacterHotkeyAssigner *assigner, CharacterHotkey value,
							  int index)
{
	bar = owner;
	if (!uiCharacterHotkeyAssigner)
		uiCharacterHotkeyAssigner = assigner;
	indexOfData = index;
	// The bar must be set before the data, because UpdateData takes the prefabs for missing
	// entries from it.
	SetData(std::move(value));
}

UICharacterHotkeys *UICharacterHotkey::Bar() const
{
	return bar;
}

bool UICharacterHotkey::IsAssigned() const
{
	// This goes by what is visible and not by the record: a slot whose record names a skill that
	// the player doesn't have is unassigned.
	return (uiCharacterSkill && uiCharacterSkill->IsVisible()) || (uiCharacterItem && uiCharacterItem->IsVisible());
}

bool UICharacterHotkey::CanAssignCharacterItem(const Shared<CharacterItem> &item) const
{
	// The test for an empty slot must come before GetItem() is used. A slot without a bar has no
	// filters and accepts nothing.
	return bar && NotEmptySlot(item) && std::ranges::count(bar->filterItemTypes, item->GetItem()->GetItemType()) > 0;
}

bool UICharacterHotkey::CanAssignCharacterSkill(const Shared<CharacterSkill> &skill) const
{
	return !IsEmpty(skill) && CanAssignSkill(skill->GetSkill());
}

bool UICharacterHotkey::CanAssignSkill(const BaseSkill *skill) const
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return bar && player && skill && skill->IsAvailable(*player) &&
		   std::ranges::count(bar->filterSkillTypes, skill->GetSkillType()) > 0;
}

void UICharacterHotkey::RequestAssign(HotkeyType type, const std::string &relateId) const
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Progression().RequestAssignHotkey(HotkeyId(), type, relateId);
}

void UICharacterHotkey::OnClickAssign()
{
	if (!uiCharacterHotkeyAssigner)
		return;
	uiCharacterHotkeyAssigner->Setup(this);
	uiCharacterHotkeyAssigner->Show();
}

void UICharacterHotkey::OnClickUse()
{
	// This has to be read before the reset in the next line, after which no slot is the aiming
	// one.
	const bool endsOwnAim = UICharacterHotkeys::UsingHotkey() == this;
	UICharacterHotkeys::SetUsingHotkey(nullptr);
	if (endsOwnAim)
		return;
	// The level matters only for a skill; an item with aim controls has no usingSkill and is aimed
	// at once. A skill below the usable level goes straight to Use, without an aim.
	const bool isAimed = aimController && (!usingSkill || usingSkillLevel >= UICharacterSkill::MinUsableLevel);
	if (isAimed && UICharacterHotkeys::CanAim(*this))
		UICharacterHotkeys::SetUsingHotkey(this);
	else
		Use({});
}

void UICharacterHotkey::Use(std::optional<Vector3> aimPosition)
{
	// An impatient second tap doesn't take off what the first puts on. By touch, the joystick beside this is tapped.
	const bool isItem = uiCharacterItem && uiCharacterItem->IsVisible();
	if (const SceneObject *cell = Self().Parent(); cell && isItem && uiCharacterItem->GetEquipmentItem())
		App().Get<Ui>().MarkReplaced(*cell);
	// For an item, usingId is the id of the item that was found, not the relateId of the record.
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		controller->UseHotkey(Data().type, usingId, aimPosition);
}

std::optional<Vector3> UICharacterHotkey::UpdateAimControls(Vector2 axes)
{
	return aimController ? aimController->UpdateAimControls(axes, usingSkillLevel) : std::nullopt;
}

void UICharacterHotkey::FinishAimControls(bool isCancel)
{
	if (aimController)
		aimController->FinishAimControls(isCancel);
}

void UICharacterHotkey::UpdateData()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	BaseSkill *skill = nullptr;
	std::int16_t skillLevel = 0;
	ItemLocation location;
	if (player && Data().type == HotkeyType::Skill)
	{
		BaseSkill *named = GameInstance::Skills().Find(BaseGameData::MakeDataId(Data().relateId));
		// A skill counts only if the player's cache has a level for it. Otherwise skill stays null
		// and the slot shows as empty, though its record still names the skill.
		if (const auto *level = player->Caches().Skills.Find(named))
		{
			skill = named;
			skillLevel = *level;
		}
	}
	else if (player && Data().type == HotkeyType::Item)
		location = LocateHotkeyItem(*player, Data().relateId);
	BaseItem *item = NotEmptySlot(location.item) ? location.item->GetItem() : nullptr;

	// While the old controller is still known, which has a marker or a ghost to remove.
	const std::string id = skill ? Data().relateId : location.item->id;
	// An update that leaves the same skill or item in place lets a running aim go on. It ends when
	// the id changes or when the skill's level drops below 1.
	if (id != usingId || (skill && skillLevel < 1))
		CancelAim();
	usingId = id;
	usingSkill = skill;
	usingSkillLevel = skillLevel;
	const ISkillItem *scroll = location.item->GetSkillItem();
	// A scroll is judged by the skill it casts, but usingSkill stays null for it and its level
	// stays 0.
	const BaseSkill *usedSkill = scroll ? scroll->UsingSkill() : skill;
	isAttack = usedSkill && usedSkill->IsAttack();
	// A passive or unlearned skill falls through to the cast, which gives null for a null item, so
	// such a slot has no controller.
	aimController = skill && skill->IsActive() && skillLevel > 0 ? skill : dynamic_cast<ICustomAimController *>(item);
	if (aimController && !aimController->HasCustomAimControls())
		aimController = nullptr;

	if (bar)
	{
		// A slot without a bar has only the entries that it was given itself.
		EnsureSlotEntry(uiCharacterSkill, bar->uiCharacterSkillPrefab.Get(), Self());
		EnsureSlotEntry(uiCharacterItem, bar->uiCharacterItemPrefab.Get(), Self());
	}
	ShowSkill();
	ShowItem(location.item, location.itemIndex);
	SetActive(objectEmpty, !skill && !item);
	SetActive(objectEquipped, location.inventoryType != InventoryType::NonEquipItems);
}

void UICharacterHotkey::ShowSkill()
{
	if (!uiCharacterSkill || !usingSkill)
		return HideSubView(uiCharacterSkill);
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// A skill may have a cached level without a record in the player's list. Then the index is
	// negative and a record is created for display. The level shown is the cached one in both
	// cases. The player can be used unchecked, because UpdateData sets usingSkill only if there is
	// one.
	const int index = IndexOfSkill(*player, usingSkill->DataId());
	uiCharacterSkill->Setup(
		{index < 0 ? CharacterSkill::Create(*usingSkill, usingSkillLevel) : player->Skills()[index], usingSkillLevel},
		player, index);
	ShowSubView(uiCharacterSkill);
	if (auto *drag = uiCharacterSkill->Self().GetInChildren<UICharacterSkillDragHandler>(true))
		drag->SetupForHotkey(this);
}

void UICharacterHotkey::ShowItem(const Shared<CharacterItem> &item, int index)
{
	if (!uiCharacterItem || IsEmptySlot(item))
		return HideSubView(uiCharacterItem);
	uiCharacterItem->SetupIfChanged(item, InventoryType::NonEquipItems, LocalPlayerCharacter(), index);
	ShowSubView(uiCharacterItem);
	if (auto *drag = uiCharacterItem->Self().GetInChildren<UICharacterItemDragHandler>(true))
		drag->SetupForHotkey(*this);
}

void UICharacterHotkey::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	// Only the key is blocked by an open dialog; OnClickUse itself has no such check.
	if (key != Key::None && App().Get<Input>().WasPressed(key) && !UISceneGlobal::IsAnyDialogVisible())
		OnClickUse();
	// This is polled because another slot can take over or end the aim without telling this one.
	SetActive(objectAiming, UICharacterHotkeys::UsingHotkey() == this);
}

// Finishing acts on whichever slot is aiming, so without this test a change in one slot would
// cancel the aim of another.
void UICharacterHotkey::CancelAim() const
{
	if (UICharacterHotkeys::UsingHotkey() == this)
		UICharacterHotkeys::FinishHotkeyAimControls(true);
}

}
