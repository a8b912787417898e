/*
 * Declares two prompts that take their behaviour from UIPlayerPrompt and differ in the requests
 * that an answer sends.
 */
#pragma once

#include "ui/framework/widgets/TextWrapper.h"
#include "ui/game/dealing/UIPlayerPrompt.h"

namespace Talvaro
{

class UIPartyInvitation : public UIPlayerPrompt
{
public:
	static void Describe(ClassInfo<UIPartyInvitation> &c) { c.Base<UIPlayerPrompt>(); }

protected:
	/* The player comes by reference, so a caller must have dealt with a missing one beforehand. */
	void SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted) override;
};

class UIGuildInvitation : public UIPlayerPrompt
{
public:
	static void Describe(ClassInfo<UIGuildInvitation> &c);

	UILocaleKeySetting formatKeyGuildName = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextGuildName;

protected:
	void SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted) override;
	void UpdateUI() override;
};

}
