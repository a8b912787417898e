#pragma once

#include "ui/game/dealing/UIPlayerPrompt.h"

namespace Talvaro
{

// Asks whether the player wants to trade with the requester.
class UIDealingRequest : public UIPlayerPrompt
{
public:
	static void Describe(ClassInfo<UIDealingRequest> &c) { c.Base<UIPlayerPrompt>(); }

protected:
	void SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted) override;
};

}
