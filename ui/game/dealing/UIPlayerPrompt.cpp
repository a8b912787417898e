#include "ui/game/dealing/UIPlayerPrompt.h"

#include "core/game/GameInstance.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/stats/UICharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIPlayerPrompt::Describe(ClassInfo<UIPlayerPrompt> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIPlayerPrompt::uiAnotherCharacter, &UIPlayerPrompt::imageRemainingTime>();
	c.Methods<&UIPlayerPrompt::OnClickAccept, &UIPlayerPrompt::OnClickDecline>();
}

void UIPlayerPrompt::OnShowing()
{
	showTime = App().clock.UnscaledTime();
	if (Data())
		App().Get<Ui>().PlaySound("Message");
}

void UIPlayerPrompt::UpdateData()
{
	if (uiAnotherCharacter)
		uiAnotherCharacter->SetData(Data().Get());
}

void UIPlayerPrompt::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (!IsVisible())
		return;
	const float duration = GameInstance::Singleton()->dealingRequestDuration;
	const float remaining = duration - static_cast<float>(App().clock.UnscaledTime() - showTime);
	if (!Data() || remaining <= 0.0f)
		Hide();
	else if (imageRemainingTime)
		imageRemainingTime->SetFill(remaining / duration);
}

void UIPlayerPrompt::Answer(bool isAccepted)
{
	Hide();
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		SendAnswer(*player, isAccepted);
}

}
