/*
 * Keeps the friend entries in step with the client's copy of the friend list. Enabling subscribes
 * to friend updates and then asks the server for the list; an update runs InvalidateLists, and
 * UpdateLists fills the entries from the session's clientFriends.
 */
#include "ui/game/social/UIFriend.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/FriendService.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIFriend::Describe(ClassInfo<UIFriend> &c)
{
	c.Base<UISocialGroup>();
	c.Methods<&UIFriend::OnClickRemoveFriend>();
}

void UIFriend::UpdateFriendsUIs(const SocialGroupData &friends)
{
	FillMembers(friends.GetMembers());
}

void UIFriend::OnClickRemoveFriend()
{
	ConfirmForSelectedMember(UITextKeys::UI_FRIEND_REMOVE, UITextKeys::UI_FRIEND_REMOVE_DESCRIPTION,
							 &PlayerSocial::RequestRemoveFriend);
}

void UIFriend::UpdateLists()
{
	if (const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		UpdateFriendsUIs(session->Friends().clientFriends);
}

void UIFriend::OnEnable()
{
	// The handler is added before the request goes out, so the answer finds it in place.
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->onClientUpdateFriends.Add(this, &UIFriend::InvalidateLists);
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestGetFriends();
}

void UIFriend::OnDisable()
{
	// Undoes the Add in OnEnable.
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->onClientUpdateFriends.RemoveAll(this);
}

}
