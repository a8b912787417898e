#pragma once

#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UISelectionEntry.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class UICharacter;

// Base of the prompts for another player's request: to trade, or to join a group. The data is that player. A prompt
// closes when they are gone, and when the request lapses, dealingRequestDuration after it was shown.
class UIPlayerPrompt : public UISelectionEntry<Ref<BasePlayerCharacterEntity>>
{
public:
	static void Describe(ClassInfo<UIPlayerPrompt> &c);

	Ref<UICharacter> uiAnotherCharacter;
	Ref<Image> imageRemainingTime;

	void OnClickAccept() { Answer(true); }
	void OnClickDecline() { Answer(false); }

protected:
	virtual void SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted) = 0;

	void OnShowing() override;
	void UpdateData() override;
	void OnUpdate() override;

private:
	void Answer(bool isAccepted);

	double showTime = 0.0; // unscaled
};

}
