#pragma once

#include "ui/game/social/UISocialGroup.h"

namespace Talvaro
{

class SocialGroupData;

// The local player's friends. It asks the server for the list whenever its object becomes active.
class UIFriend : public UISocialGroup
{
public:
	static void Describe(ClassInfo<UIFriend> &c);

	void UpdateFriendsUIs(const SocialGroupData &friends);
	void OnClickRemoveFriend();

protected:
	void UpdateLists() override;
	void OnEnable() override;
	void OnDisable() override;
};

}
