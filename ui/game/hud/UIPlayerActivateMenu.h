#pragma once

#include "engine/core/async/Routine.h"
#include "ui/framework/lists/UISelectionEntry.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class UICharacter;

// The menu on another player: trade with them, or invite them. It closes when they are gone.
class UIPlayerActivateMenu : public UISelectionEntry<Ref<BasePlayerCharacterEntity>>
{
public:
	static void Describe(ClassInfo<UIPlayerActivateMenu> &c);

	Ref<UICharacter> uiCharacter;
	std::vector<Ref<SceneObject>> partyInviteObjects, guildInviteObjects; // active while the local player may invite
	std::vector<Ref<SceneObject>> newPartyObjects;                        // active while they have no party

	void OnClickSendDealingRequest();
	void OnClickSendPartyInvitation();
	void OnClickInviteToNewParty(); // the menu closes once the party exists and the invitation is sent
	void OnClickSendGuildInvitation();

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnUpdate() override;

private:
	BasePlayerCharacterEntity *CloseAndGetSender();
	Routine InviteOnceInParty();

	Routine inviting;
};

}
