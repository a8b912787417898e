/*
 * Shows one entry of the summons list: title, icon, monster, number of stacked summons and
 * remaining time. Setup binds the record and empties the stack, so further summons of the stack
 * must be added after it. UpdateData chooses between item and skill data by the record's type and
 * decides whether the countdown starts afresh. OnUpdate then moves the countdown on by the frame
 * time. The stack and the countdown share no state, so a change to the stack just rewrites the
 * count.
 */
#include "ui/character/summons/UICharacterSummon.h"

#include "character/records/CharacterSummon.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/lists/SubView.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICharacterSummon::Describe(ClassInfo<UICharacterSummon> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterSummon::formatKeyTitle, &UICharacterSummon::formatKeySummonRemainsDuration,
			 &UICharacterSummon::formatKeySummonStack, &UICharacterSummon::uiTextTitle,
			 &UICharacterSummon::uiTextRemainsDuration, &UICharacterSummon::uiTextStack, &UICharacterSummon::imageIcon,
			 &UICharacterSummon::uiCharacter, &UICharacterSummon::onTypeIsSkill, &UICharacterSummon::onTypeIsPet,
			 &UICharacterSummon::onStackEntriesEmpty, &UICharacterSummon::onStackEntriesNotEmpty>();
	c.Methods<&UICharacterSummon::OnClickUnSummon>();
}

void UICharacterSummon::Setup(Shared<CharacterSummon> value, CharacterRef owner, int index)
{
	UIDataForCharacter::Setup(std::move(value), std::move(owner), index);
	ClearStackingEntries();
}

void UICharacterSummon::ClearStackingEntries()
{
	stackingEntries.clear();
	UpdateStack();
}

void UICharacterSummon::AddStackingEntry(const Shared<CharacterSummon> &summon)
{
	// Keyed by object id: adding the same summon again replaces its entry and leaves the count as
	// it was.
	stackingEntries[summon->objectId] = summon;
	UpdateStack();
}

void UICharacterSummon::RemoveStackingEntry(std::uint32_t objectId)
{
	stackingEntries.erase(objectId);
	UpdateStack();
}

void UICharacterSummon::OnClickUnSummon()
{
	if (BasePlayerCharacterEntity *player = OwningCharacter(); player && Data() && Data()->type == SummonType::Pet)
		player->RequestUnSummon(ObjectId{Data()->objectId});
}

void UICharacterSummon::UpdateData()
{
	// An unset record, or a pet whose item is no BaseItem, leaves `source` null, and the monster
	// is then not looked up either.
	const CharacterSummon *summon = Data().get();
	const BaseGameData *source = nullptr;
	if (summon && summon->type == SummonType::Pet)
	{
		onTypeIsPet();
		source = dynamic_cast<const BaseItem *>(summon->GetPetItem());
	}
	else if (summon && summon->type == SummonType::Skill)
	{
		onTypeIsSkill();
		source = summon->GetSkill();
	}
	ShowTitleAndIcon(source, uiTextTitle, formatKeyTitle, imageIcon);
	// `source` is found only through `summon`, so testing it also covers the dereference of
	// `summon`.
	auto *monster = source && uiCharacter ? dynamic_cast<ICharacterData *>(summon->CacheEntity()) : nullptr;
	ShowSubView(uiCharacter, monster, monster != nullptr);

	// The exchange stores the new id and yields the former one. A refresh of the same summon
	// therefore keeps the countdown running, while another id restarts it.
	if (const std::uint32_t objectId = summon ? summon->objectId : 0;
		std::exchange(countedObjectId, objectId) != objectId)
		countdown.Restart();
	// No time passes here; this just brings the shown text up to date.
	UpdateCountdown(0.0f);
}

void UICharacterSummon::OnEnable()
{
	countdown.Restart(); // it stood still meanwhile
	UIDataForCharacter::OnEnable();
}

void UICharacterSummon::OnUpdate()
{
	UIDataForCharacter::OnUpdate();
	UpdateCountdown(DeltaTime());
}

void UICharacterSummon::UpdateStack()
{
	// The summon bound as data is not in the map, hence the one added: two stacking entries show
	// 3.
	uiTextStack.Format(formatKeySummonStack, std::to_string(stackingEntries.size() + 1));
	stackingEntries.empty() ? onStackEntriesEmpty() : onStackEntriesNotEmpty();
}

void UICharacterSummon::UpdateCountdown(float deltaTime)
{
	countdown.Advance(Data() ? Data()->summonRemainsDuration : 0.0f, deltaTime);
	countdown.Show(uiTextRemainsDuration, formatKeySummonRemainsDuration);
}

}
