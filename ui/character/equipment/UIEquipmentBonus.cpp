/*
 * Turns equipment bonuses into lines of text and shows them for equipment sets and for sockets.
 * Both UpdateData methods wrap the text of GetEquipmentBonusText in a numbered format, gather the
 * results with AppendBonusLines and write them to uiTextAllBonus, which is inactive when nothing
 * was gathered.
 */
#include "ui/character/equipment/UIEquipmentBonus.h"

#include "character/stats/CharacterStatsText.h"
#include "core/game/GameInstance.h"
#include "core/items/EquipmentSet.h"
#include "core/items/ItemAs.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "core/util/GenericUtils.h"

namespace Talvaro
{

namespace
{

// The line break goes in only between two texts that both have content, so callers can pass empty
// parts without leaving blank lines.
void AppendBonusLines(std::string &text, const std::string &lines)
{
	if (!text.empty() && !lines.empty())
		text += '\n';
	text += lines;
}

// An entry without an element takes the title of the game's default element, so it still gets a
// line.
std::string BonusElementTitle(const DamageElement *element)
{
	return (element ? element : GameInstance::Singleton()->DefaultDamageElement())->Title();
}

}

// Flat stats come first, then stat rates, then the other bonuses in a fixed order. Entries with a
// null attribute or skill are skipped, as they have no title to show.
std::string EquipmentBonusView::GetEquipmentBonusText(const EquipmentBonus &bonus) const
{
	using GenericUtils::ToBonusString;
	std::string text = GetText(bonus.stats, false, true, StatFormats(false));
	AppendBonusLines(text, GetText(bonus.statsRate, true, true, StatFormats(true)));

	const auto addLine = [&](const UILocaleKeySetting &format, const auto &...arguments)
	{ AppendBonusLines(text, Localize(format, arguments...)); };
	for (const AttributeAmount &entry : bonus.attributes)
		if (entry.attribute && entry.amount != 0.0f)
			addLine(formatKeyAttributeAmount, entry.attribute->Title(), ToBonusString(entry.amount));
	// Rates are stored as fractions and shown as percentages: 0.05 becomes 5. Resistances below
	// are treated the same way, while damages and armors are shown as they are.
	for (const AttributeAmount &entry : bonus.attributesRate)
		if (entry.attribute && entry.amount != 0.0f)
			addLine(formatKeyAttributeAmountRate, entry.attribute->Title(), ToBonusString(entry.amount * 100.0f));
	for (const ResistanceAmount &entry : bonus.resistances)
		if (entry.amount != 0.0f)
			addLine(formatKeyResistanceAmount, BonusElementTitle(entry.damageElement),
					ToBonusString(entry.amount * 100.0f));
	// One end that isn't zero is enough, so damage from 0 to 5 still has its line.
	for (const DamageAmount &entry : bonus.damages)
		if (entry.amount.min != 0.0f || entry.amount.max != 0.0f)
			addLine(formatKeyDamageAmount, BonusElementTitle(entry.damageElement), ToBonusString(entry.amount.min),
					FormatNumber(entry.amount.max));
	for (const ArmorAmount &entry : bonus.armors)
		if (entry.amount != 0.0f)
			addLine(formatKeyArmorAmount, BonusElementTitle(entry.damageElement), ToBonusString(entry.amount));
	for (const SkillLevel &entry : bonus.skills)
		if (entry.skill && entry.level != 0)
			addLine(formatKeySkillLevel, entry.skill->Title(), ToBonusString(entry.level));
	return text;
}

// The definition is in this source file, so only the views described here can instantiate it; a
// view elsewhere would need it in a header.
template <class View> void EquipmentBonusView::DescribeFormats(ClassInfo<View> &c)
{
	c.template Base<UISelectionEntryBase>();
	DescribeStatFormats(c);
	c.template Fields<&View::formatKeyAttributeAmount, &View::formatKeyAttributeAmountRate,
					  &View::formatKeyResistanceAmount, &View::formatKeyDamageAmount, &View::formatKeyArmorAmount,
					  &View::formatKeySkillLevel, &View::uiTextAllBonus>();
}

// --- UIEquipmentSet

void UIEquipmentSet::Describe(ClassInfo<UIEquipmentSet> &c)
{
	DescribeFormats(c);
	c.Fields<&UIEquipmentSet::formatKeySet, &UIEquipmentSet::formatKeyAppliedEffect,
			 &UIEquipmentSet::formatKeyUnappliedEffect>();
}

void UIEquipmentSet::UpdateData()
{
	const EquipmentSet *set = Data().equipmentSet;
	std::string text;
	// Effects count from 1 and effect n needs n + 1 pieces. With three effects and an
	// equippedCount of 2, effects 1 and 2 use the applied format and effect 3 the unapplied one,
	// with 4 as its number of pieces. An effect without lines is left out, but the later ones keep
	// their numbers. A null set ends the loop before its effects are read.
	for (int number = 1; set && number <= std::ssize(set->effects); ++number)
		if (const std::string lines = GetEquipmentBonusText(set->effects[static_cast<std::size_t>(number - 1)]);
			!lines.empty())
			AppendBonusLines(
				text, Localize(Data().equippedCount >= number ? formatKeyAppliedEffect : formatKeyUnappliedEffect,
							   number, lines, number + 1));
	uiTextAllBonus.SetActive(!text.empty());
	uiTextAllBonus.Format(formatKeySet, set ? set->Title() : LanguageManager::GetUnknowTitle(), text);
}

// --- UIEquipmentSockets

void UIEquipmentSockets::Describe(ClassInfo<UIEquipmentSockets> &c)
{
	DescribeFormats(c);
	c.Fields<&UIEquipmentSockets::formatKeySocketFilled, &UIEquipmentSockets::formatKeySocketEmpty>();
}

void UIEquipmentSockets::UpdateData()
{
	const std::vector<std::int32_t> &sockets = Data().sockets;
	std::string text;
	// The loop runs to maxSocket and not to the size of the list, which may be shorter: with one
	// id and a maxSocket of 3, sockets 2 and 3 are shown as empty. Ids beyond maxSocket are not
	// shown.
	for (int i = 0; i < Data().maxSocket; ++i)
	{
		BaseItem *item =
			i < std::ssize(sockets) ? GameInstance::Items().Find(sockets[static_cast<std::size_t>(i)]) : nullptr;
		const auto *enhancer = ItemAs<ISocketEnhancerItem>(item);
		// An id that leads to no item, or to an item that is no enhancer, also counts as an empty
		// socket.
		if (!enhancer)
			AppendBonusLines(text, Localize(formatKeySocketEmpty, i + 1));
		else if (const std::string lines = GetEquipmentBonusText(enhancer->SocketEnhanceEffect()); !lines.empty())
			AppendBonusLines(text, Localize(formatKeySocketFilled, i + 1, item->Title(), lines));
	}
	uiTextAllBonus.SetActive(!text.empty());
	uiTextAllBonus.SetText(std::move(text));
}

}
