/*
 * Keeps a window with a member list in step with the group it shows. OnUpdate compares the social
 * id and the language with those last drawn and calls UpdateUIs if either differs, then refills
 * the lists if they were marked stale. FillMembers turns member records into entries and refreshes
 * the count on the way. Requests pass through a confirmation dialog first.
 */
#include "ui/game/social/UISocialGroup.h"

#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UISocialGroup::Describe(ClassInfo<UISocialGroup> &c)
{
	c.Base<UIBase>();
	c.Fields<&UISocialGroup::formatKeyMemberAmount, &UISocialGroup::formatKeyMemberAmountNoLimit,
			 &UISocialGroup::uiMemberDialog, &UISocialGroup::uiMemberPrefab, &UISocialGroup::uiMemberContainer,
			 &UISocialGroup::textMemberAmount, &UISocialGroup::owningCharacterIsInGroupObjects,
			 &UISocialGroup::owningCharacterIsNotInGroupObjects, &UISocialGroup::owningCharacterIsLeaderObjects,
			 &UISocialGroup::owningCharacterIsNotLeaderObjects, &UISocialGroup::owningCharacterCanKickObjects,
			 &UISocialGroup::owningCharacterCannotKickObjects, &UISocialGroup::listsOwningCharacter>();
}

bool UISocialGroup::OwningCharacterIsLeader() const
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player && IsLeader(player->Id());
}

bool UISocialGroup::OwningCharacterCanKick() const
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player && CanKick(player->Id());
}

void UISocialGroup::UpdateUIs()
{
	// Storing the revision tells OnUpdate which language the texts were formatted in, so that it
	// calls this again after a change.
	language = LanguageManager::Revision();
	if (const int limit = GetMaxMemberAmount(); limit > 0)
		textMemberAmount.Format(formatKeyMemberAmount, memberAmount, limit);
	else
		textMemberAmount.Format(formatKeyMemberAmountNoLimit, memberAmount);
	SwitchObjects(owningCharacterIsInGroupObjects, owningCharacterIsNotInGroupObjects, IsInGroup());
	SwitchObjects(owningCharacterIsLeaderObjects, owningCharacterIsNotLeaderObjects, OwningCharacterIsLeader());
	SwitchObjects(owningCharacterCanKickObjects, owningCharacterCannotKickObjects, OwningCharacterCanKick());
}

void UISocialGroup::FillMembers(const std::vector<SocialCharacterData> &members, const MemberBinder &bind)
{
	// The count is stored before UpdateUIs prints it, and before filtering. With
	// listsOwningCharacter off, a party of 4 therefore shows the amount 4 above 3 entries.
	memberAmount = static_cast<int>(members.size());
	UpdateUIs();
	// Null means that nobody is left out, which is also the case while there is no local player.
	const BasePlayerCharacterEntity *omitted = listsOwningCharacter ? nullptr : LocalPlayerCharacter();
	const auto isListed = [&](const SocialCharacterData &member) { return !omitted || member.id != omitted->Id(); };
	const auto bindMember = [&](UISocialCharacter &entry, const SocialCharacterData &member, int index)
	{
		// The entry needs its group before it gets its data, since it asks the group for the
		// leader when it draws.
		entry.uiSocialGroup = this;
		if (bind)
			bind(entry, member, index);
		else
			entry.SetData({.socialCharacter = member});
	};
	memberList.Fill(members, {.filter = isListed, .bind = bindMember});
}

void UISocialGroup::Confirm(TextKey title, TextKey description, bool (PlayerSocial::*request)())
{
	UISceneGlobal::ShowConfirmDialog(*this, Localize(title), Localize(description),
									 [request]
									 {
										 // The player is looked up when the dialog is answered,
										 // not when it opens, because the character may be gone by
										 // then. In that case nothing is sent.
										 if (PlayerSocial *social = LocalPlayerSocial())
											 (social->*request)();
									 });
}

void UISocialGroup::ConfirmForSelectedMember(TextKey title, TextKey description,
											 bool (PlayerSocial::*request)(const std::string &))
{
	const UISocialCharacter *selected = memberList.Selected();
	if (!selected)
		return;
	// The id is copied: the entry may show somebody else by the time the player answers.
	UISceneGlobal::ShowConfirmDialog(*this, Localize(title), Localize(description, DisplayNameOf(selected->Member())),
									 [request, id = selected->Member().id]
									 {
										 if (PlayerSocial *social = LocalPlayerSocial())
											 (social->*request)(id);
									 });
}

void UISocialGroup::OnShowing()
{
	// The id is taken over first, because UpdateUIs calls IsInGroup, which reads the stored id.
	FollowSocialId();
	UpdateUIs();
}

void UISocialGroup::OnUpdate()
{
	// FollowSocialId stands on the left so that it runs in each update. Behind the language test
	// it would be skipped whenever that was true.
	if (FollowSocialId() || language != LanguageManager::Revision())
		UpdateUIs();
	// The mark is cleared before the lists are filled, so one set during UpdateLists survives
	// until the next update.
	if (std::exchange(areListsStale, false))
		UpdateLists();
}

bool UISocialGroup::FollowSocialId()
{
	const int id = GetSocialId();
	// The exchange stores the new id and returns the old one: going from 0 to 7 reports a change,
	// and the next call with 7 does not.
	if (std::exchange(currentSocialId, id) == id)
		return false;
	// IsInGroup already sees the new id here. Leaving the group empties the list, while a move
	// from one group to another keeps the entries until the next fill.
	if (!IsInGroup())
		memberList.Clear();
	return true;
}

PlayerSocial *LocalPlayerSocial()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player ? &player->Social() : nullptr;
}
}
