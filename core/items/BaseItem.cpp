#include "core/items/BaseItem.h"

#include <fmt/core.h>

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/items/ItemRefine.h"
#include "core/language/LanguageManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/object/EnumNames.h"

namespace Talvaro
{

namespace
{

std::string WithColorTag(const Color &color, const std::string &text)
{
	const auto byte = [](float value) { return static_cast<int>(RoundHalfEven(Clamp01(value) * 255.0f)); };
	return fmt::format("<color=#{:02X}{:02X}{:02X}>{}</color>", byte(color.r), byte(color.g), byte(color.b), text);
}

}

void BaseItem::Describe(ClassInfo<BaseItem> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&BaseItem::dropModel, &BaseItem::isFish, &BaseItem::spawnModel, &BaseItem::sellPrice, &BaseItem::weight,
			 &BaseItem::maxStack, &BaseItem::maxHp, &BaseItem::itemRefine, &BaseItem::lockDuration,
			 &BaseItem::dismantleReturnGold, &BaseItem::dismantleReturnItems, &BaseItem::buildingEntity>();
}

std::string BaseItem::Title() const
{
	const std::string plain = BaseGameData::Title();
	return itemRefine ? WithColorTag(itemRefine->titleColor, plain) : plain;
}

std::string BaseItem::RarityTitle() const
{
	return itemRefine ? WithColorTag(itemRefine->titleColor, itemRefine->Title())
					  : LanguageManager::GetText("UI_ITEM_RARITY_NORMAL", "Normal");
}

int BaseItem::MaxLevel() const
{
	return itemRefine && !itemRefine->levels.empty() ? static_cast<int>(itemRefine->levels.size()) : 1;
}

bool BaseItem::Validate()
{
	switch (GetItemType())
	{
	case ItemType::Armor:
	case ItemType::Weapon:
	case ItemType::Shield:
	case ItemType::Pet:
	case ItemType::Mount:
		if (maxStack == 1)
			return false;
		maxStack = 1;
		return true;
	default:
		return false;
	}
}

std::string BaseItem::GetTypeText(UIItemTypeKeys key)
{
	return LanguageManager::GetText(NameOf(key));
}

}
