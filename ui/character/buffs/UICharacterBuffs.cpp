/*
 * Fills a list with the buffs of a character that still have time left, and empties it when there
 * is no character.
 */
#include "ui/character/buffs/UICharacterBuffs.h"

#include "character/records/CharacterBuff.h"

namespace Talvaro
{

void UICharacterBuffs::Describe(ClassInfo<UICharacterBuffs> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterBuffs::uiCharacterBuffPrefab, &UICharacterBuffs::uiCharacterBuffContainer,
			 &UICharacterBuffs::uiBuffDialog>();
}

void UICharacterBuffs::UpdateData(CharacterRef value)
{
	character = std::move(value);
	if (!character)
		return buffs.Clear();
	using Record = Shared<CharacterBuff>;
	// The key joins id and type, so a skill and an item with the same id stay apart: id 5 with
	// type 2 gives 5 * 256 + 2 = 1282. Widening to 64 bits first keeps large ids from overflowing.
	buffs.Fill(
		character->Buffs(),
		{.key = [](const Record &buff) { return std::int64_t{buff->dataId} * 256 + static_cast<int>(buff->type); },
		 .filter = [](const Record &buff) { return buff && buff->buffRemainsDuration > 0.0f; },
		 .bind = [this](UICharacterBuff &ui, const Record &buff, int index) { ui.Setup(buff, character, index); }});
}

}
