/*
 * Shows one buff that a character carries. Title and icon come from whatever gave the buff, the
 * effects go to a nested UIBuff, and the time left runs on a countdown between updates of the
 * record. UpdateData restarts the countdown from the record, OnUpdate advances it, and both end in
 * ShowCountdown, which draws the text and the gauge.
 */
#include "ui/character/buffs/UICharacterBuff.h"

#include "character/records/CharacterBuff.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/GuildSkill.h"
#include "ui/character/buffs/UIBuff.h"
#include "ui/framework/lists/UIGameDataEntry.h"

namespace Talvaro
{

namespace
{

// The type decides which lookup applies to the record. Other types give null, and so may a lookup,
// in which case the view shows neither title nor effects.
const BaseGameData *SourceOf(const CharacterBuff &buff)
{
	switch (buff.type)
	{
	case BuffType::SkillBuff:
	case BuffType::SkillDebuff:
		return buff.GetSkill();
	case BuffType::PotionBuff:
		return buff.GetItem();
	case BuffType::GuildSkillBuff:
		return buff.GetGuildSkill();
	default:
		return nullptr;
	}
}

}

void UICharacterBuff::Describe(ClassInfo<UICharacterBuff> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterBuff::formatKeyTitle, &UICharacterBuff::formatKeyBuffDuration,
			 &UICharacterBuff::formatKeyBuffRemainsDuration, &UICharacterBuff::uiTextTitle,
			 &UICharacterBuff::uiTextDuration, &UICharacterBuff::uiTextRemainsDuration, &UICharacterBuff::imageIcon,
			 &UICharacterBuff::imageDurationGage, &UICharacterBuff::imageFrame, &UICharacterBuff::uiBuff>();
}

void UICharacterBuff::UpdateData()
{
	const CharacterBuff *buff = Data().get();
	const BaseGameData *source = buff ? SourceOf(*buff) : nullptr;
	ShowTitleAndIcon(source, uiTextTitle, formatKeyTitle, imageIcon);
	if (auto *tooltip = Get<Tooltip>())
		tooltip->text = source ? source->Title() : std::string();
	// Only SkillDebuff gets the debuff frame; other types, and an entry without a buff, get the
	// normal one.
	if (imageFrame)
		imageFrame->SetBox(buff && buff->type == BuffType::SkillDebuff ? BoxVariant::Debuff : BoxVariant::Buff);
	// A source exists only if there is a buff, so the record is dereferenced just in the branch
	// where it is not null.
	ShowSubView(uiBuff, source ? UIBuffData{&buff->GetBuff(), buff->level} : UIBuffData(), source != nullptr);

	// Set before ShowCountdown runs, because the gauge shows the remaining time as a fraction of
	// it.
	duration = buff ? buff->GetDuration() : 0.0f;
	if (uiTextDuration)
		uiTextDuration.Format(formatKeyBuffDuration, FormatNumber(duration, 0));
	countdown.Restart(buff ? buff->buffRemainsDuration : 0.0f);
	ShowCountdown();
}

void UICharacterBuff::OnEnable()
{
	countdown.Restart(); // it stood still meanwhile
	UIDataForCharacter::OnEnable();
}

void UICharacterBuff::OnUpdate()
{
	UIDataForCharacter::OnUpdate();
	countdown.Advance(Data() ? Data()->buffRemainsDuration : 0.0f, DeltaTime());
	ShowCountdown();
}

void UICharacterBuff::ShowCountdown()
{
	countdown.Show(uiTextRemainsDuration, formatKeyBuffRemainsDuration);
	if (imageDurationGage)
		imageDurationGage->SetFill(countdown.FractionOf(duration));
}

}
