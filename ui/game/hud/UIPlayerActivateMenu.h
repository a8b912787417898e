#pragma once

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

	void OnClickSendDealingRequest();
	void OnClickSendPartyInvitation();
	void OnClickSendGuildInvitation();

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnUpdate() override;

private:
	BasePlayerCharacterEntity *CloseAndGetSender();
};

}
