/*
 * Checks items from their definitions to their use: titles and rarity, the mapping of legacy item
 * types, consumption, equip and attack requirements, filters and the zoom of a weapon. Most tests
 * define the content as JSON in a TestGame, put CharacterItem instances into the inventory of a
 * TestPlayer and look at what changed on that player. The zoom test needs no content; it drives
 * the ability by hand against a fake controller that records the calls. Order matters in several
 * tests, because later checks build on the state that earlier ones left behind.
 */
#include "core/items/Item.h"

#include <gtest/gtest.h>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "core/actors/MonsterCharacter.h"
#include "core/items/ArmorType.h"
#include "core/items/ItemExtension.h"
#include "core/items/ItemRefine.h"
#include "core/items/WeaponItem.h"
#include "core/items/WeaponType.h"
#include "core/items/ZoomWeaponAbility.h"
#include "core/language/LanguageManager.h"
#include "core/rules/Attribute.h"
#include "core/skills/BaseSkill.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

TEST(BaseItem, ShowsItsRarity)
{
	TestGame game({{"Plain.json", R"({"class": "JunkItem", "title": "Stone"})"},
				   {"Rare.json", R"({"class": "JunkItem", "title": "Gem", "itemRefine": "Red"})"},
				   {"Red.json", R"({"class": "ItemRefine", "title": "Rare", "titleColor": "#FF000080"})"}});
	const BaseItem &plain = game.Data<BaseItem>("Plain"), &rare = game.Data<BaseItem>("Rare");
	EXPECT_EQ(plain.Title(), "Stone");
	EXPECT_EQ(plain.RarityTitle(), "Normal");
	EXPECT_EQ(plain.MaxLevel(), 1);
	// The color tag takes only the red, green and blue digits; the alpha 80 of the configured
	// color is dropped.
	EXPECT_EQ(rare.Title(), "<color=#FF0000>Gem</color>");
	EXPECT_EQ(rare.RarityTitle(), "<color=#FF0000>Rare</color>");
	EXPECT_EQ(rare.MaxLevel(), 1);
	// The maximum level is read from the refine at each call, so levels added later count at once.
	// A refine without levels still gives 1, the same as no refine at all.
	game.Data<ItemRefine>("Red").levels.resize(3);
	EXPECT_EQ(rare.MaxLevel(), 3);
}

TEST(BaseGameData, TitlesAreLocalized)
{
	TestGame game({{"Stone.json", R"({"class": "JunkItem", "title": "Stone", "titles": [
		{"key": "", "value": "?"}, {"key": "KOR", "value": "돌"}]})"}});
	const BaseItem &stone = game.Data<BaseItem>("Stone");
	EXPECT_EQ(stone.Title(), "Stone");
	// ChangeLanguage ignores a language that isn't loaded, so the KOR table must be added first.
	// The item's own title comes from its titles list, its type title from this table.
	LanguageManager::Languages()["KOR"] = {{"UI_ITEM_TYPE_JUNK", "[UI_ITEM_TYPE_JUNK]"}};
	LanguageManager::ChangeLanguage("KOR");
	EXPECT_EQ(stone.Title(), "돌");
	EXPECT_EQ(stone.TypeTitle(), "[UI_ITEM_TYPE_JUNK]");
}

TEST(Item, MapsLegacyTypesToItemTypes)
{
	using Legacy = Item::LegacyItemType;
	TestGame game;
	Item &item = game.App().content.Create<Item>("Old");
	const struct
	{
		Legacy legacy;
		ItemType type;
		bool usable, equipment;
	} cases[] = {
		{Legacy::Junk, ItemType::Junk, false, false},
		{Legacy::Armor, ItemType::Armor, false, true},
		{Legacy::Mount, ItemType::Mount, true, false},
		{Legacy::Skill, ItemType::Skill, true, false},
		{Legacy::SkillLearn, ItemType::Potion, true, false},
		{Legacy::AttributeReset, ItemType::Potion, true, false},
		{static_cast<Legacy>(20), ItemType::Junk, false, false},
	};
	// Legacy types without a class of their own here, such as SkillLearn and AttributeReset,
	// become potions, and a number outside the known ones becomes junk. One item is reused, so its
	// type must be worked out from the field each time.
	for (const auto &c : cases)
	{
		SCOPED_TRACE(static_cast<int>(c.legacy));
		item.itemType = c.legacy;
		EXPECT_EQ(item.GetItemType(), c.type);
		EXPECT_EQ(ItemExtension::IsUsable(item), c.usable);
		EXPECT_EQ(ItemExtension::IsEquipment(item), c.equipment);
	}
	// The item still holds the unknown type 20 from the last case.
	EXPECT_EQ(item.TypeTitle(), "Unknow");
	EXPECT_EQ(item.EquipPosition(), "<UNKNOW_ARMOR>");
	// The test never sets armorType, yet by now it holds the default armor type instead of null.
	EXPECT_EQ(item.armorType, game.Game().DefaultArmorType());

	// The first Validate migrates the legacy armor; only the second corrects the stack size.
	item.itemType = Legacy::Weapon;
	item.maxStack = 10;
	item.increaseStats.baseStats.armor = 5;
	EXPECT_TRUE(item.Validate());
	EXPECT_EQ(item.maxStack, 10);
	EXPECT_TRUE(item.Validate());
	EXPECT_EQ(item.maxStack, 1);
	// Validate returns true as long as it has changed something, so a caller has to repeat it
	// until it returns false to get a settled item.
	EXPECT_FALSE(item.Validate());
}

TEST(UsableItems, AreConsumedOnlyOnSuccess)
{
	TestGame game({{"Potion.json", R"({"class": "PotionItem", "maxStack": 9})"},
				   {"OldPotion.json", R"({"class": "Item", "itemType": "Potion", "maxStack": 9})"},
				   {"Reins.json", R"({"class": "MountItem"})"}});
	// The legacy Item of type Potion must behave just like a PotionItem.
	for (const char *name : {"Potion", "OldPotion"})
	{
		SCOPED_TRACE(name);
		TestPlayer &player = game.TestPeer::Make<TestPlayer>();
		auto &potion = game.Data<BaseItem>(name);
		player.NonEquipItems().Add(CharacterItem::Create(potion, 2, 3));
		// Uses the stack in the first slot and returns the amount left. The stack starts at level
		// 2 with amount 3, so one successful use leaves 2 and applies the buff at level 2.
		const auto use = [&]
		{
			dynamic_cast<IUsableItem &>(potion).UseItem(player, 0, *player.NonEquipItems()[0]);
			return player.NonEquipItems()[0]->amount;
		};
		EXPECT_EQ(use(), 2);
		EXPECT_EQ(player.appliedBuffs,
				  (std::vector<TestPlayer::AppliedBuff>{{potion.DataId(), BuffType::PotionBuff, 2}}));
		player.canUseItem = false;
		EXPECT_EQ(use(), 2);
		player.canUseItem = true;
		// The permission was restored first, so level 0 is the only reason left for the refusal.
		// Neither refusal may cost an item or add a buff.
		player.NonEquipItems()[0]->level = 0;
		EXPECT_EQ(use(), 2);
		EXPECT_EQ(player.appliedBuffs.size(), 1u);
	}
	TestPlayer &rider = game.TestPeer::Make<TestPlayer>();
	rider.NonEquipItems().Add(CharacterItem::Create(game.Data<BaseItem>("Reins"), 1, 1));
	dynamic_cast<IUsableItem &>(game.Data<BaseItem>("Reins")).UseItem(rider, 0, *rider.NonEquipItems()[0]);
	EXPECT_EQ(rider.mountedVehicles.size(), 1u);
	// Mounting creates a vehicle but leaves the reins in the inventory.
	EXPECT_EQ(rider.NonEquipItems().Count(), 1);
}

TEST(Item, PetAttributeLimitsSummons)
{
	TestGame game(
		{{"Pet.json", R"({"class": "Attribute"})"},
		 {"Basket.json", R"({"class": "Item", "itemType": "Pet"})"},
		 {"Keeper.json", R"({"class": "PlayerCharacter", "attributes": [{"attribute": "Pet", "amount": 2}]})"}});
	const auto petsAfter = [&](const char *keeper, int uses)
	{
		TestPlayer &player = game.TestPeer::Make<TestPlayer>();
		player.SetDataId(BaseGameData::MakeDataId(keeper));
		auto &basket = game.Data<Item>("Basket");
		for (int i = 0; i < uses; ++i)
		{
			// Each use starts with a fresh basket in the first slot, so the number of summons is
			// limited by the attribute and not by the supply.
			player.NonEquipItems().Clear();
			player.NonEquipItems().Add(CharacterItem::Create(basket, 1, 1));
			basket.UseItem(player, 0, *player.NonEquipItems()[0]);
		}
		return player.Summons().Count();
	};
	EXPECT_EQ(petsAfter("Keeper", 3), 2);
	// Nobody names no character class, so there is no Pet attribute to read and the limit is one
	// summon.
	EXPECT_EQ(petsAfter("Nobody", 1), 1);
	EXPECT_EQ(petsAfter("Nobody", 2), 1);
}

TEST(ItemExtension, CanEquipReportsTheReason)
{
	TestGame game(
		{{"Strength.json", R"({"class": "Attribute"})"},
		 {"Knight.json", R"({"class": "PlayerCharacter", "attributes": [{"attribute": "Strength", "amount": 8}]})"},
		 {"Monk.json", R"({"class": "PlayerCharacter", "attributes": [{"attribute": "Strength", "amount": 20}]})"},
		 {"Ring.json", R"({"class": "ArmorItem", "increaseAttributes": [{"attribute": "Strength", "amount": 3}]})"},
		 {"Apple.json", R"({"class": "PotionItem"})"},
		 {"Club.json", R"({"class": "WeaponItem", "requirement": {"character": "Knight", "level": 3,
						"attributeAmounts": [{"attribute": "Strength", "amount": 10}]}})"}});
	const auto &club = game.Data<WeaponItem>("Club");
	// The club needs a Knight of level 3 with 10 strength. A Knight has 8, and the ring adds 3 to
	// make 11. The Monk has strength enough but is also below the level, so that case shows that
	// the class is reported before the level. The last case is at exactly level 3, which is
	// enough.
	const struct
	{
		const char *what, *characterClass;
		bool hasRing;
		short level;
		GameMessage message;
	} cases[] = {
		{"too weak", "Knight", false, 5, GameMessage::NotEnoughAttributeAmounts},
		{"another class", "Monk", false, 1, GameMessage::NotMatchCharacterClass},
		{"level too low", "Knight", true, 2, GameMessage::NotEnoughLevel},
		{"helped by a ring", "Knight", true, 3, GameMessage::None},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		TestPlayer &player = game.TestPeer::Make<TestPlayer>();
		player.SetDataId(BaseGameData::MakeDataId(c.characterClass));
		player.SetLevel(c.level);
		if (c.hasRing)
			player.EquipItems().Add(CharacterItem::Create(game.Data<BaseItem>("Ring"), 1, 1));
		// It is left uninitialized on purpose of the check: CanEquip has to write it on success
		// too, as None.
		GameMessage message;
		EXPECT_EQ(ItemExtension::CanEquip(&club, &player, 1, message), c.message == GameMessage::None);
		EXPECT_EQ(message, c.message);
	}
	// A null item gives empty damages, so callers need not check for one first.
	EXPECT_TRUE(ItemExtension::GetIncreaseDamages(static_cast<const IEquipmentItem *>(nullptr), 1).IsEmpty());
}

TEST(ItemExtension, CanAttackChecksRequiredAmmo)
{
	TestGame game({{"Arrows.json", R"({"class": "AmmoType"})"},
				   {"Bows.json", R"({"class": "WeaponType", "requireAmmoType": "Arrows"})"},
				   {"Clubs.json", R"({"class": "WeaponType"})"},
				   {"Bow.json", R"({"class": "WeaponItem", "weaponType": "Bows"})"},
				   {"Club.json", R"({"class": "WeaponItem", "weaponType": "Clubs"})"},
				   {"Arrow.json", R"({"class": "AmmoItem", "ammoType": "Arrows"})"}});
	TestPlayer &player = game.TestPeer::Make<TestPlayer>();
	EXPECT_TRUE(ItemExtension::CanAttack(&game.Data<WeaponItem>("Club"), &player));
	// The bow's weapon type asks for an ammo type, not for a certain item, and an item of that
	// type in the inventory is enough. The club's type asks for none.
	EXPECT_FALSE(ItemExtension::CanAttack(&game.Data<WeaponItem>("Bow"), &player));
	player.NonEquipItems().Add(CharacterItem::Create(game.Data<BaseItem>("Arrow"), 1, 1));
	EXPECT_TRUE(ItemExtension::CanAttack(&game.Data<WeaponItem>("Bow"), &player));
}

TEST(ItemTypeFilter, FiltersByItemType)
{
	TestGame game({{"Rag.json", R"({"class": "JunkItem"})"},
				   {"Cap.json", R"({"class": "ArmorItem", "dismantleReturnItems": [{"item": "Rag", "amount": 1}]})"}});
	// The empty slot in the middle must not pass any of the filters below.
	const std::vector<Shared<CharacterItem>> list{CharacterItem::Create(game.Data<BaseItem>("Rag"), 1, 1),
												  CharacterItem::CreateEmptySlot(),
												  CharacterItem::Create(game.Data<BaseItem>("Cap"), 1, 1)};
	EXPECT_EQ((ItemTypeFilter{.includeJunk = true}.Filters(list)), std::vector{list[0]});
	EXPECT_EQ((ItemTypeFilter{.includeArmor = true}.Filters(list)), std::vector{list[2]});
	// The fish flag selects the cap, which is armor; it is the one item here that returns
	// something when dismantled.
	EXPECT_EQ((ItemTypeFilter{.includeFish = true}.Filters(list)), std::vector{list[2]});
	EXPECT_TRUE(ItemTypeFilter().Filters(list).empty());
}

namespace
{

// Stands in for the player's controller and stores what the ability sets, so the test can read it
// back. The calls that zooming doesn't depend on do nothing or return an empty result.
class TestShooter : public Component, public IPlayerController
{
public:
	static void Describe(ClassInfo<TestShooter> &c) { c.Base<Component>(); }

	ControllerViewMode mode = ControllerViewMode::Tps;
	// Starts equal to CameraFov, so the controller begins unzoomed.
	float fov = 60.0f;
	bool isCrosshairHidden = false, crosshair = true, zoomCrosshair = true, isHidden = false;

	IPlayerCharacterEntity *OwningCharacter() const override { return nullptr; }
	std::optional<Vector3> UpdateBuildAimControls(Vector2, const Ref<IBuildingEntity> &) override { return {}; }
	void FinishBuildAimControls(bool) override {}
	std::optional<Vector3> UpdateAreaSkillAimControls(Vector2, BaseSkill &, short, SceneObject *) override
	{
		return {};
	}

	bool IsShooter() const override { return true; }
	ControllerViewMode ViewMode() const override { return mode; }
	void SetViewMode(ControllerViewMode value) override { mode = value; }
	float CameraFov() const override { return 60.0f; }
	float GameplayCameraFov() const override { return fov; }
	void SetGameplayCameraFov(float value) override { fov = value; }
	bool IsCrosshairHidden() const override { return isCrosshairHidden; }
	void SetActiveCrosshair(bool isActive) override { crosshair = isActive; }
	void SetupZoomCrosshair() override {}
	void SetZoomCrosshairSprite(Picture *) override {}
	void SetActiveZoomCrosshair(bool isActive) override { zoomCrosshair = isActive; }
	void SetIsHide(std::uint8_t, bool isHide) override { isHidden = isHide; }
};

}

TEST(ZoomWeaponAbility, ZoomsAndResetsOnUnequip)
{
	TestPeer peer;
	TestShooter &shooter = peer.Make<TestShooter>();
	ZoomWeaponAbility zoom;
	zoom.disableRenderersOnZoom = true;
	zoom.Setup(&shooter, nullptr);

	// Repeats steps of 0.1 seconds until the ability leaves the given state, and returns the
	// number of steps, including the one that made the change. An ability that never left the
	// state would keep this loop running.
	const auto run = [&](WeaponAbilityState state)
	{
		int frames = 0;
		for (const auto initial = state; state == initial; ++frames)
			state = zoom.UpdateActivation(state, 0.1f);
		return frames;
	};
	// Must come after Setup and before the first activating step, as the zoom starts from here.
	zoom.OnPreActivate();
	EXPECT_EQ(run(WeaponAbilityState::Activating), 8);
	EXPECT_EQ(shooter.fov, 20);
	EXPECT_EQ(shooter.mode, ControllerViewMode::Fps);
	EXPECT_TRUE(shooter.isHidden && shooter.zoomCrosshair && !shooter.crosshair);

	// The controller now wants its crosshair hidden, so zooming out must not switch it back on.
	shooter.isCrosshairHidden = true;
	EXPECT_EQ(run(WeaponAbilityState::Deactivating), 8);
	EXPECT_EQ(shooter.fov, 60);
	EXPECT_EQ(shooter.mode, ControllerViewMode::Tps);
	EXPECT_FALSE(shooter.isHidden || shooter.zoomCrosshair || shooter.crosshair);

	zoom.OnPreActivate();
	// A single step of 0.3 seconds stops partway, since the full zoom took eight steps of 0.1.
	// Desetup must then restore the view at once, without a deactivating phase.
	zoom.UpdateActivation(WeaponAbilityState::Activating, 0.3f);
	zoom.Desetup();
	EXPECT_EQ(shooter.fov, 60);
	EXPECT_EQ(shooter.mode, ControllerViewMode::Tps);
	EXPECT_FALSE(shooter.isHidden || shooter.zoomCrosshair);
	zoom.Setup(&shooter, nullptr);
	zoom.OnPreActivate();
	// Eight steps again: the progress of the interrupted zoom was not carried over.
	EXPECT_EQ(run(WeaponAbilityState::Activating), 8);
}
