#include "ui/game/social/UISocialCharacter.h"

#include "core/actors/PlayerCharacter.h"
#include "core/game/GameInstance.h"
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
	c.Field("formatKeyName", &UISocialCharacter::formatKeyName);
	c.Field("formatKeyLevel", &UISocialCharacter::formatKeyLevel);
	c.Field("uiSocialGroup", &UISocialCharacter::uiSocialGroup);
	c.Field("uiTextName", &UISocialCharacter::uiTextName);
	c.Field("uiTextLevel", &UISocialCharacter::uiTextLevel);
	c.Field("uiGageHp", &UISocialCharacter::uiGageHp);
	c.Field("uiGageMp", &UISocialCharacter::uiGageMp);
	c.Field("uiCharacterBuffs", &UISocialCharacter::uiCharacterBuffs);
	c.Field("memberIsOnlineObjects", &UISocialCharacter::memberIsOnlineObjects);
	c.Field("memberIsNotOnlineObjects", &UISocialCharacter::memberIsNotOnlineObjects);
	c.Field("memberIsLeaderObjects", &UISocialCharacter::memberIsLeaderObjects);
	c.Field("memberIsNotLeaderObjects", &UISocialCharacter::memberIsNotLeaderObjects);
	c.Field("uiCharacterClass", &UISocialCharacter::uiCharacterClass);
}

void UISocialCharacter::Mirror(const UISocialCharacter &other)
{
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
	const bool isLeader = !member.id.empty() && uiSocialGroup && uiSocialGroup->IsLeader(member.id);
	SwitchObjects(memberIsLeaderObjects, memberIsNotLeaderObjects, isLeader);
	if (uiCharacterClass)
		uiCharacterClass->SetData(GameInstance::PlayerCharacters().Find(member.dataId));
	UpdatePresence();
}

void UISocialCharacter::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	UpdatePresence();
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton(); session && !Member().id.empty())
		session->Online().RequestOnlineCharacter(Member().id);
}

void UISocialCharacter::UpdatePresence()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	const bool isOnline = session && session->Online().IsCharacterOnline(Member().id);
	if (std::exchange(isShownOnline, isOnline) != isOnline)
		SwitchObjects(memberIsOnlineObjects, memberIsNotOnlineObjects, isOnline);
}

std::string DisplayNameOf(const SocialCharacterData &member)
{
	return member.characterName.empty() ? LanguageManager::GetUnknowTitle() : EscapeTags(member.characterName);
}

}
