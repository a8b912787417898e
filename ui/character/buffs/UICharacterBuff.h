#pragma once

#include "character/records/Shared.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UICountdown.h"

namespace Talvaro
{

class CharacterBuff;
class UIBuff;

// A buff that a character carries, with its remaining time. A Tooltip on its object gets the title.
class UICharacterBuff : public UIDataForCharacter<Shared<CharacterBuff>>
{
public:
	static void Describe(ClassInfo<UICharacterBuff> &c);

	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyBuffDuration = UIFormatKeys::UI_FORMAT_BUFF_DURATION;
	UILocaleKeySetting formatKeyBuffRemainsDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextTitle, uiTextDuration, uiTextRemainsDuration;
	Ref<Image> imageIcon, imageDurationGage;
	Ref<Image> imageFrame; // gets the theme's box for a buff or a debuff
	Ref<UIBuff> uiBuff;

	float BuffRemainsDuration() const { return countdown.Remaining(); }

protected:
	void UpdateData() override;
	void OnEnable() override;
	void OnUpdate() override;

private:
	void ShowCountdown();

	UICountdown countdown;
	float duration = 0.0f;
};

class UICharacterBuffSelectionManager : public UISelectionManagerOf<UICharacterBuff>
{
};

}
