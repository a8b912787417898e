#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/framework/lists/UISelectionList.h"
#include "ui/game/social/UISocialCharacter.h"

namespace Talvaro
{

class PlayerSocial;

// Base of the party, guild, friend and search windows: a member list with its count and detail view, and objects that
// follow the local player's standing in the group. The selection keeps its position when the members change order.
// The server sends a message per member, so events only mark the list, which is redrawn once in the frame.
class UISocialGroup : public UIBase
{
public:
	static void Describe(ClassInfo<UISocialGroup> &c);

	UILocaleKeySetting formatKeyMemberAmount = UIFormatKeys::UI_FORMAT_SOCIAL_MEMBER_AMOUNT;
	UILocaleKeySetting formatKeyMemberAmountNoLimit = UIFormatKeys::UI_FORMAT_SOCIAL_MEMBER_AMOUNT_NO_LIMIT;
	Ref<UISocialCharacter> uiMemberDialog, uiMemberPrefab;
	Ref<SceneObject> uiMemberContainer;
	TextRef textMemberAmount;
	std::vector<Ref<SceneObject>> owningCharacterIsInGroupObjects, owningCharacterIsNotInGroupObjects;
	std::vector<Ref<SceneObject>> owningCharacterIsLeaderObjects, owningCharacterIsNotLeaderObjects;
	std::vector<Ref<SceneObject>> owningCharacterCanKickObjects, owningCharacterCannotKickObjects;
	bool listsOwningCharacter = true; // false for the plates on the HUD

	// The defaults describe a plain list, without leader or limit.
	virtual int GetSocialId() const { return 1; }        // 0 or less: no group
	virtual int GetMaxMemberAmount() const { return 0; } // 0 or less: no limit
	virtual bool IsLeader(const std::string &characterId) const { return false; }
	virtual bool CanKick(const std::string &characterId) const { return false; }
	bool OwningCharacterIsLeader() const;
	bool OwningCharacterCanKick() const;

	UISelectionList<UISocialCharacter> &MemberList() { return memberList; }
	// Refreshes everything but the lists. Overrides call it last.
	virtual void UpdateUIs();

protected:
	using MemberBinder = std::function<void(UISocialCharacter &, const SocialCharacterData &, int index)>;

	// Fills the lists from the client's record of the group, if there is one.
	virtual void UpdateLists() = 0;
	void InvalidateLists() { areListsStale = true; }
	// Also calls UpdateUIs. `bind` replaces the entry's SetData.
	void FillMembers(const std::vector<SocialCharacterData> &members, const MemberBinder &bind = {});
	bool IsInGroup() const { return currentSocialId > 0; }

	// Ask the player, and send the request on Yes. The second names the selected member, and does nothing without one.
	void Confirm(TextKey title, TextKey description, bool (PlayerSocial::*request)());
	void ConfirmForSelectedMember(TextKey title, TextKey description,
								  bool (PlayerSocial::*request)(const std::string &characterId));

	void OnShowing() override;
	void OnUpdate() override;

private:
	bool FollowSocialId(); // returns whether it has changed

	UISelectionList<UISocialCharacter> memberList{*this, uiMemberPrefab, uiMemberContainer, uiMemberDialog};
	int currentSocialId = 0; // as last drawn
	int memberAmount = 0;
	unsigned language = 0; // LanguageManager::Revision at the last UpdateUIs
	bool areListsStale = false;
};

// The local player's requests; null while there is no player.
PlayerSocial *LocalPlayerSocial();
}
