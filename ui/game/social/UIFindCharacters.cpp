/*
 * Searches for characters by name and lets the player add one as a friend. The click only sends
 * the request; the result is kept by the session, whose event invalidates the lists, and
 * UpdateLists then reads it from there.
 */
#include "ui/game/social/UIFindCharacters.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/FriendService.h"
#include "ui/framework/widgets/InputFieldWrapper.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIFindCharacters::Describe(ClassInfo<UIFindCharacters> &c)
{
	c.Base<UISocialGroup>();
	c.Fields<&UIFindCharacters::inputCharacterName>();
	c.Methods<&UIFindCharacters::OnClickFindCharacters, &UIFindCharacters::OnClickAddFriend>();
}

void UIFindCharacters::UpdateFoundCharactersUIs(const SocialGroupData &found)
{
	// A copy, so that leaving out the player below doesn't alter the session's result.
	std::vector<SocialCharacterData> others = found.GetMembers();
	if (const BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		std::erase_if(others, [&](const SocialCharacterData &member) { return member.id == player->Id(); });
	FillMembers(others);
}

void UIFindCharacters::OnClickFindCharacters()
{
	// Without an input field the request goes out with an empty name.
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestFindCharacters(inputCharacterName ? inputCharacterName->GetText() : std::string());
}

void UIFindCharacters::OnClickAddFriend()
{
	ConfirmForSelectedMember(UITextKeys::UI_FRIEND_ADD, UITextKeys::UI_FRIEND_ADD_DESCRIPTION,
							 &PlayerSocial::RequestAddFriend);
}

void UIFindCharacters::UpdateLists()
{
	if (const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		UpdateFoundCharactersUIs(session->Friends().clientFoundCharacters);
}

void UIFindCharacters::OnEnable()
{
	// Paired with the removal in OnDisable, so a disabled window isn't called and enabling it
	// again doesn't subscribe it twice.
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->onClientUpdateFoundCharacters.Add(this, &UIFindCharacters::InvalidateLists);
}

void UIFindCharacters::OnDisable()
{
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->onClientUpdateFoundCharacters.RemoveAll(this);
}

}
