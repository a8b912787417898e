#pragma once

#include "engine/ui/widgets/Toggle.h"
#include "ui/game/social/UISocialGroup.h"

namespace Talvaro
{

class PartyData;
class UIPartyCreate;
class UIPartySetting;

// The local player's party. It only sends requests, and changes when the server's answer arrives.
class UIParty : public UISocialGroup
{
public:
	static void Describe(ClassInfo<UIParty> &c);
	static PartyData *Party(); // the client's copy, or null

	Ref<Talvaro::Toggle> toggleShareExp, toggleShareItem; // read-only
	Ref<UIPartyCreate> uiPartyCreate;
	Ref<UIPartySetting> uiPartySetting;

	int GetSocialId() const override;
	int GetMaxMemberAmount() const override;
	bool IsLeader(const std::string &characterId) const override;
	bool CanKick(const std::string &characterId) const override;
	void Hide() override;
	void UpdateUIs() override;
	void UpdatePartyUIs(const PartyData *party);

	// For buttons.
	void OnClickCreateParty();
	void OnClickChangeLeader();
	void OnClickSettingParty();
	void OnClickKickFromParty();
	void OnClickLeaveParty();

protected:
	void UpdateLists() override { UpdatePartyUIs(Party()); }
	void OnShowing() override;
};

}
