#include "core/game/CheckGameData.h"

#include <algorithm>
#include <map>

#include <fmt/core.h>

#include "core/actors/BaseCharacter.h"
#include "core/actors/Faction.h"
#include "core/actors/Quest.h"
#include "core/contracts/BaseNpcDialog.h"
#include "core/game/GameInstance.h"
#include "core/items/ArmorType.h"
#include "core/items/BaseItem.h"
#include "core/items/CashShopItem.h"
#include "core/items/ItemCraft.h"
#include "core/items/ItemRefine.h"
#include "core/items/WeaponType.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

void Report(Application &app, const std::string &key, std::string path, std::string message)
{
	app.content.AddProblem({key + ".json", 0, std::move(path), std::move(message)});
}

std::vector<std::string> PrintFields(const Asset &asset)
{
	std::vector<std::string> values;
	for (const FieldType &field : asset.Type().Fields())
		values.push_back(
			field.type->Print(reinterpret_cast<const char *>(static_cast<const Object *>(&asset)) + field.offset));
	return values;
}

void CheckForms(Application &app)
{
	for (Asset *asset : app.content.All<Asset>())
	{
		const std::vector<std::string> before = PrintFields(*asset);
		if (!asset->Validate())
			continue;
		const std::vector<std::string> after = PrintFields(*asset);
		for (std::size_t i = 0; i < after.size(); ++i)
			if (before[i] != after[i])
				Report(app, asset->Key(), asset->Type().Fields()[i].name,
					   before[i].size() + after[i].size() < 80
						   ? fmt::format("{} can't be: it was mended to {}", before[i], after[i])
						   : "written in an older form: it was mended");
	}
}

// Things of one kind are known by data id alone: of two with the same one the game sees only the first.
template <class T> void CheckDataIds(Application &app)
{
	std::map<int, const T *> known;
	for (const T *asset : app.content.All<T>())
		if (const auto [first, isNew] = known.emplace(asset->DataId(), asset); !isNew)
			Report(app, asset->Key(), {},
				   fmt::format("has the data id {} of {}, so the game doesn't see it: give it another name",
							   asset->DataId(), first->second->Key()));
}

void CheckSettings(Application &app)
{
	for (const GameInstance *game : app.content.TemplatesWith<GameInstance>())
	{
		const auto need = [&](bool isThere, const char *field, const char *consequence)
		{
			if (!isThere)
				Report(app, game->Self().Name(), std::string("GameInstance.") + field, consequence);
		};
		need(game->defaultDamageElement, "defaultDamageElement",
			 "not set: nobody can resist damage of the one that is made instead");
		need(game->gameplayRule, "gameplayRule", "not set: by the default one food and water last for a second");
		need(!game->expTree.empty(), "expTree", "not set: nobody can rise to level 2");
		need(game->homeScene.IsSet(), "homeScene", "not set: there is nothing to see when the game has started");
	}
}

void CheckMaps(Application &app)
{
	const auto isThere = [&](const std::string &scene)
	{
		return std::ranges::any_of(app.content.Files().Files(), [&](const auto &file)
								   { return file.first.starts_with("scenes/") && file.second.name == scene; });
	};
	for (const BaseMapInfo *map : app.content.All<BaseMapInfo>())
		if (map->scene.IsSet() && !isThere(map->scene))
			Report(app, map->Key(), "scene",
				   fmt::format("no scene \"{}\": nobody can enter the map", map->scene.sceneName));
}

bool Names(const std::vector<ItemAmount> &amounts, const BaseItem *item)
{
	return std::ranges::any_of(amounts, [=](const ItemAmount &amount) { return amount.item == item; });
}

void CheckCosts(Application &app)
{
	for (const BaseItem *item : app.content.All<BaseItem>())
		if (item->itemRefine && std::ranges::any_of(item->itemRefine->levels, [=](const ItemRefineLevel &level)
													{ return Names(level.requireItems, item); }))
			Report(app, item->Key(), "itemRefine",
				   fmt::format("{} costs the item itself: refining would use it up", item->itemRefine->Name()));
	for (const BaseSkill *skill : app.content.All<BaseSkill>())
		if (const ItemCraft &craft = skill->GetItemCraft();
			craft.craftingItem && Names(craft.craftRequirements, craft.craftingItem))
			Report(app, skill->Key(), "itemCraft", fmt::format("{} is made of itself", craft.craftingItem->Name()));
}

}

void CheckGameData(Application &app)
{
	app.MakeCurrent();
	CheckForms(app);
	CheckDataIds<Attribute>(app);
	CheckDataIds<BaseItem>(app);
	CheckDataIds<ArmorType>(app);
	CheckDataIds<WeaponType>(app);
	CheckDataIds<BaseCharacter>(app);
	CheckDataIds<BaseSkill>(app);
	CheckDataIds<BaseNpcDialog>(app);
	CheckDataIds<Quest>(app);
	CheckDataIds<GuildSkill>(app);
	CheckDataIds<Faction>(app);
	CheckDataIds<CashShopItem>(app);
	CheckSettings(app);
	CheckMaps(app);
	CheckCosts(app);
}

}
