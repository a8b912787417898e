/*
 * Supplies a small, complete set of game data as JSON text and starts a peer on it, so that tests
 * can check rules against numbers they know. The data is merged with the files a test adds, the
 * peer is built from the result, and a game instance is made and run for one frame. The free
 * helpers turn the names used in the data into ids and items.
 */
#include "tests/support/SmallGame.h"

#include "core/RegisterCore.h"
#include "core/util/GenericUtils.h"

namespace Talvaro
{

namespace
{

// Entries refer to each other by file name without the extension: Hero wears Helmet, Helmet raises
// the skill Thick and belongs to the set Guard. Renaming an entry means changing its references
// and the names that tests pass to IdOf. Some values sit at the edges: Stone has a `maxStack` of
// 0, and Potion sells for 70000, more than 16 bits can hold. Tests depend on these numbers, so a
// new case is better served by a new entry or by `more`.
const TestPeer::Files smallGame = {
	{"GameInstance.json", R"({"GameInstance": {"gameplayRule": "Rule", "socialSystemSetting": "Groups",
		"expTree": [100, 100, 100], "defaultDamageElement": "Blunt"}})"},
	{"Rule.json", R"({"class": "DefaultGameplayRule"})"},
	{"Groups.json", R"({"class": "SocialSystemSetting", "guildExpTree": [100, 200]})"},

	{"Age.json", R"({"class": "Attribute"})"},
	{"Strength.json", R"({"class": "Attribute", "statsIncreaseEachLevel": {"hp": 10}, "maxAmount": 30})"},
	{"Wits.json", R"({"class": "Attribute", "statsIncreaseEachLevel": {"mp": 1}})"},
	{"Blunt.json", R"({"class": "DamageElement", "maxResistanceAmount": 1})"},
	{"Fire.json", R"({"class": "DamageElement", "maxResistanceAmount": 0.5})"},

	{"Swords.json", R"({"class": "WeaponType"})"},
	{"Bows.json", R"({"class": "WeaponType", "requireAmmoType": "Arrows"})"},
	{"Arrows.json", R"({"class": "AmmoType"})"},
	{"Head.json", R"({"class": "ArmorType"})"},

	{"Potion.json", R"({"class": "PotionItem", "maxStack": 20, "weight": 1, "sellPrice": 70000,
		"buff": {"duration": 5, "increaseStats": {"baseStats": {"hp": 7}}, "isHide": true}})"},
	{"Arrow.json", R"({"class": "AmmoItem", "ammoType": "Arrows", "maxStack": 20})"},
	{"Stone.json", R"({"class": "JunkItem", "maxStack": 0})"},
	{"Sword.json", R"({"class": "WeaponItem", "weaponType": "Swords", "weight": 2, "maxDurability": 100,
		"maxSocket": 2, "itemRefine": "Common", "lockDuration": 3, "ammoCapacity": 6,
		"increaseStats": {"baseStats": {"hp": 50}, "statsIncreaseEachLevel": {"hp": 5}},
		"increaseStatsRate": {"baseStats": {"hp": 0.1}},
		"increaseArmors": [{"damageElement": "Fire", "amount": 3}],
		"dismantleReturnItems": [{"item": "Potion", "amount": 2}],
		"damageAmount": {"damageElement": "Fire", "amount": {"baseAmount": {"min": 8, "max": 12}}}})"},
	{"Shield.json", R"({"class": "ShieldItem", "maxDurability": 100, "equipmentSet": "Guard",
		"armorAmount": {"damageElement": "Blunt", "amount": 20},
		"increaseArmors": [{"damageElement": "Blunt", "amount": 4}]})"},
	{"Helmet.json", R"({"class": "ArmorItem", "armorType": "Head", "equipPosition": "Head", "equipmentSet": "Guard",
		"increaseAttributes": [{"attribute": "Strength", "amount": 2}],
		"increaseAttributesRate": [{"attribute": "Strength", "amount": 0.2}, {"attribute": "Wits", "amount": 1}],
		"increaseSkillLevels": [{"skill": "Thick", "level": 2}],
		"requirement": {"level": 2, "attributeAmounts": [{"attribute": "Strength", "amount": 6}]}})"},
	{"Ruby.json", R"({"class": "SocketEnhancerItem", "maxStack": 1,
		"socketEnhanceEffect": {"stats": {"hp": 11}, "armors": [{"damageElement": "Fire", "amount": 1}]}})"},
	{"Whistle.json", R"({"class": "PetItem"})"},
	{"Guard.json", R"({"class": "EquipmentSet", "effects": [
		{"stats": {"hp": 1000}, "attributesRate": [{"attribute": "Strength", "amount": 1}]}, {"stats": {"hp": 5000}}]})"},
	{"Common.json", R"({"class": "ItemRefine",
		"levels": [{"successRate": 1, "requireItems": [{"item": "Potion", "amount": 3}], "requireGold": 10},
			{"successRate": 0.5, "refineFailDecreaseLevels": 5}, {"successRate": 0.5, "refineFailDestroyItem": true}, {}],
		"repairPrices": [{"durabilityRate": 0.3, "requireGold": 500}, {"durabilityRate": 0.7, "requireGold": 200}]})"},

	{"Thick.json", R"({"class": "Skill", "skillType": "Passive", "maxLevel": 3,
		"buff": {"increaseStats": {"baseStats": {"hp": 3}, "statsIncreaseEachLevel": {"hp": 3}}}})"},
	{"Cut.json", R"({"class": "Skill", "consumeMp": 10, "coolDownDuration": 4, "maxLevel": 5})"},
	{"March.json", R"({"class": "GuildSkill", "maxLevel": 3, "increaseMaxMember": {"baseAmount": 5},
		"increaseExpGainPercentage": 10})"},

	{"Meadow.json", R"({"class": "MapInfo", "scene": "Meadow", "startPosition": [1, 2, 3]})"},
	{"Hero.json", R"({"class": "PlayerCharacter", "skills": ["Thick", "Cut"], "startMap": "Meadow",
		"rightHandEquipItem": "Sword", "armorItems": ["Helmet"],
		"attributes": [{"attribute": "Strength", "amount": 5}, {"attribute": "Age", "amount": 100}],
		"stats": {"baseStats": {"hp": 100, "mp": 50, "weightLimit": 100, "slotLimit": 10, "moveSpeed": 5, "pirodo": 100,
			"food": 100, "water": 100}}})"},
	{"Wolf.json", R"({"class": "MonsterCharacter", "stats": {"baseStats": {"hp": 1000}}})"},
	{"Hunt.json", R"({"class": "Quest", "tasks": [
		{"taskType": "KillMonster", "monsterCharacterAmount": {"monster": "Wolf", "amount": 2}},
		{"taskType": "CollectItem", "itemAmount": {"item": "Potion", "amount": 5}}]})"},
};

TestPeer::Files With(TestPeer::Files files)
{
	// This runs while the `peer` member is being initialized, so the core classes are registered
	// before the peer is built from files that name them.
	RegisterCore();
	// The base set goes in front, so the files of the test follow it in their own order. No names
	// are compared here.
	files.insert(files.begin(), smallGame.begin(), smallGame.end());
	return files;
}

}

SmallGame::SmallGame(InventorySystem inventorySystem, const TestPeer::Files &more) : peer(With(more))
{
	auto &game = peer.Make<GameInstance>("GameInstance");
	// Set before the first frame below, so code that runs in that frame already sees the chosen
	// inventory system.
	game.inventorySystem = inventorySystem;
	game.SetOnGameDataLoadedCallback([] {});
	peer.Frame();
}

void SmallGame::MakeHero(PlayerCharacterData &hero)
{
	// The class is chosen first; the level is then set on a record that already knows its class.
	hero.SetDataId(IdOf("Hero"));
	hero.SetLevel(1);
}

std::int32_t IdOf(std::string_view name)
{
	// The id depends on the name alone, so the same name gives the same id in any peer, and no
	// registry is needed to compute it.
	return GenericUtils::GenerateHashId(name);
}

Shared<CharacterItem> Item(std::string_view name, int amount, int level)
{
	// Create takes the level before the amount, the reverse of this helper's order. Both are
	// narrowed to 16 bits, so they must stay within 32767: an amount of 40000 would become 40000 -
	// 65536 = -25536.
	return CharacterItem::Create(IdOf(name), static_cast<std::int16_t>(level), static_cast<std::int16_t>(amount));
}

}
