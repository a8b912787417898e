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
	for (const FieldInfo &field : asset.Type().Fields())
		values.push_back(
			field.type->Print(reinterpret_cast<const char *>(static_cast<const Object *>(&asset)) + field.offset));
	return values;
}

void CheckValidation(Application &app)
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
						   ? fmt::format("{} is invalid: corrected to {}", before[i], after[i])
						   : "legacy format: migrated on load");
	}
}

// Assets of one type are identified by data id alone; on a collision only the first is registered.
template <class T> void CheckDataIds(Application &app)
{
	std::map<int, const T *> byDataId;
	for (const T *asset : app.content.All<T>())
		if (const auto [first, isNew] = byDataId.emplace(asset->DataId(), asset); !isNew)
			Report(app, asset->Key(), {},
				   fmt::format("duplicates the data id {} of {} and is ignored: rename it", asset->DataId(),
							   first->second->Key()));
}

void CheckSettings(Application &app)
{
	for (const GameInstance *game : app.content.TemplatesWith<GameInstance>())
	{
		const auto require = [&](bool exists, const char *field, const char *consequence)
		{
			if (!exists)
				Report(app, game->Self().Name(), std::string("GameInstance.") + field, consequence);
		};
		require(game->defaultDamageElement, "defaultDamageElement",
				"not set: the generated default element can't be resisted");
		require(game->gameplayRule, "gameplayRule", "not set: the default rule drains food and water within a second");
		require(!game->expTree.empty(), "expTree", "not set: characters can't level up");
		require(game->homeScene.IsSet(), "homeScene", "not set: no scene opens after startup");
	}
}

void CheckMaps(Application &app)
{
	const auto exists = [&](const std::string &scene)
	{
		return std::ranges::any_of(app.content.Files().Files(), [&](const auto &file)
								   { return file.first.starts_with("scenes/") && file.second.name == scene; });
	};
	for (const BaseMapInfo *map : app.content.All<BaseMapInfo>())
		if (map->scene.IsSet() && !exists(map->scene))
			Report(app, map->Key(), "scene",
				   fmt::format("no scene \"{}\": the map can't be entered", map->scene.sceneName));
}

bool ListsItem(const std::vector<ItemAmount> &amounts, const BaseItem *item)
{
	return std::ranges::any_of(amounts, [=](const ItemAmount &amount) { return amount.item == item; });
}

void CheckCosts(Application &app)
{
	for (const BaseItem *item : app.content.All<BaseItem>())
		if (item->itemRefine && std::ranges::any_of(item->itemRefine->levels, [=](const ItemRefineLevel &level)
													{ return ListsItem(level.requireItems, item); }))
			Report(app, item->Key(), "itemRefine",
				   fmt::format("{} requires the item itself: refining would consume it", item->itemRefine->Name()));
	for (const BaseSkill *skill : app.content.All<BaseSkill>())
		if (const ItemCraft &craft = skill->GetItemCraft();
			craft.craftingItem && ListsItem(craft.craftRequirements, craft.craftingItem))
			Report(app, skill->Key(), "itemCraft",
				   fmt::format("{} is an ingredient of its own recipe", craft.craftingItem->Name()));
}

}

void CheckGameData(Application &app)
{
	app.MakeCurrent();
	CheckValidation(app);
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
