/*
 * Draws one character's entry in a social list and keeps its online mark current. UpdateData fills
 * the labels, gauges, buffs, leader mark and class from the entry's data, while OnUpdate re-reads
 * the presence and asks the session for news of the character. Both go through UpdatePresence,
 * which touches the scene objects only when the answer changes. The leader mark depends on
 * uiSocialGroup, so that has to be set before UpdateData runs.
 */
#include "ui/game/social/UISocialCharacter.h"

#include "control/base/BasePlayerCharacterController.h"
#include "core/actors/PlayerCharacter.h"
#include "core/game/GameInstance.h"
#include "engine/ui/widgets/ScrollView.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/OnlineStatus.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/stats/UICharacterClass.h"
#include "ui/game/social/UISocialGroup.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UISocialCharacter::Describe(ClassInfo<UISocialCharacter> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UISocialCharacter::formatKeyName, &UISocialCharacter::formatKeyLevel, &UISocialCharacter::uiSocialGroup,
			 &UISocialCharacter::uiTextName, &UISocialCharacter::uiTextLevel, &UISocialCharacter::uiGageHp,
			 &UISocialCharacter::uiGageMp, &UISocialCharacter::uiCharacterBuffs,
			 &UISocialCharacter::memberIsOnlineObjects, &UISocialCharacter::memberIsNotOnlineObjects,
			 &UISocialCharacter::memberIsLeaderObjects, &UISocialCharacter::memberIsNotLeaderObjects,
			 &UISocialCharacter::uiCharacterClass>();
	c.Methods<&UISocialCharacter::OnClickSelectCharacter>();
}

void UISocialCharacter::OnClickSelectCharacter()
{
	// The member is matched by id among the player characters in the loaded scenes. One who is
	// elsewhere isn't found, and the click does nothing.
	const std::vector<BasePlayerCharacterEntity *> players = App().scenes.All<BasePlayerCharacterEntity>();
	const auto player = std::ranges::find(players, Member().id, &BasePlayerCharacterEntity::Id);
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
		controller && player != players.end())
		controller->SelectEntity(*player);
}

void UISocialCharacter::Mirror(const UISocialCharacter &other)
{
	// The group is copied before the data, because UpdateData asks it who the leader is.
	uiSocialGroup = other.uiSocialGroup;
	SetData(other.Data());
}

void UISocialCharacter::UpdateData()
{
	const SocialCharacterData &member = Member();
	uiTextName.Format(formatKeyName, DisplayNameOf(member));
	uiTextLevel.Format(formatKeyLevel, member.level);
	uiGageHp.Update(member.currentHp, member.maxHp);
	uiGageHp.textValue.SetActive(member.maxHp > 0);
	uiGageMp.Update(member.currentMp, member.maxMp);
	uiGageMp.textValue.SetActive(member.maxMp > 0);
	if (uiCharacterBuffs)
		uiCharacterBuffs->UpdateData(Data().characterEntity.Get());
	// An empty id never counts as the leader, whatever the group would answer for it.
	const bool isLeader = !member.id.empty() && uiSocialGroup && uiSocialGroup->IsLeader(member.id);
	SwitchObjects(memberIsLeaderObjects, memberIsNotLeaderObjects, isLeader);
	if (uiCharacterClass)
		uiCharacterClass->SetData(GameInstance::PlayerCharacters().Find(member.dataId));
	UpdatePresence();
}

void UISocialCharacter::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	// This comes before the view check, so an entry scrolled out of view still shows the presence
	// already known. Only the request further down is limited to visible entries.
	UpdatePresence();
	// All members of a long list at once would flood the server.
	if (const auto *list = GetInParents<ScrollView>(); list && !list->IsInView(Self()))
		return;
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton(); session && !Member().id.empty())
		session->Online().RequestOnlineCharacter(Member().id);
}

void UISocialCharacter::UpdatePresence()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	const bool isOnline = session && session->Online().IsCharacterOnline(Member().id);
	// An empty optional differs from both true and false, so the first call always switches the
	// objects. After that, online followed by online leaves them alone, and online followed by
	// offline switches them once.
	if (std::exchange(isShownOnline, isOnline) != isOnline)
		SwitchObjects(memberIsOnlineObjects, memberIsNotOnlineObjects, isOnline);
}

std::string DisplayNameOf(const SocialCharacterData &member)
{
	// Escaping makes markup inside a player's name appear as plain characters instead of changing
	// the label. The placeholder is passed on as it is.
	return member.characterName.empty() ? LanguageManager::GetUnknowTitle() : EscapeTags(member.characterName);
}

}
