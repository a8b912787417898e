/*
 * Tests the item views by reading their labels back as plain text. The fixture builds one scene
 * from JSON and one character, which the tests share as their starting point. A test makes an
 * item, hands it to a view, and compares the printed lines with what it expects. Where worn
 * equipment matters, the item is put on first and the character's cached totals are marked stale,
 * so that later reads see it. The largest test goes the other way: it parses the printed lines and
 * checks them against the totals the character really gains.
 */
#include <regex>

#include "character/inventory/EquipWeapons.h"
#include "character/records/PlayerCharacterData.h"
#include "character/stats/CharacterDataCache.h"
#include "core/actors/PlayerCharacter.h"
#include "core/items/BaseItem.h"
#include "core/items/EquipmentSet.h"
#include "core/items/ItemExtension.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/GameDataHelpers.h"
#include "tests/ui/UiFixture.h"
#include "ui/character/equipment/UIEquipItems.h"
#include "ui/character/items/UINonEquipItems.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacter.h"

namespace Talvaro
{
namespace
{

using testing::HasSubstr;
using testing::Not;

class ItemView : public UiFixture
{
protected:
	// "Bare" carries the three components with no parts assigned to them, for the test of missing
	// parts. "Refining" has its next-level view pointed at "Next", so setting up the row is what
	// fills "Next".
	ItemView()
		: UiFixture("Blank", {{"ViewScreen.json", R"({"Canvas": {}, "children": {
			"Details": "ItemActions", "Slot": "ItemSlot", "Bag": "BagWindow", "Sheet": "CharacterSheet",
			"Bare": {"UICharacterItem": {}, "UINonEquipItems": {}, "UIEquipItems": {}},
			"Refining": {"from": "ItemRow", "UICharacterItem.uiNextLevelItem": "Next"}, "Next": "ItemDetails"}})"}}),
		  screen(peer.Make("ViewScreen"))
	{
		character->SetDataId(BaseGameData::MakeDataId("Warrior"));
		character->SetLevel(20);
		details.Show();
	}

	static Shared<CharacterItem> Make(const std::string &name, std::int16_t level = 1, std::int16_t amount = 1)
	{
		return CharacterItem::Create(BaseGameData::MakeDataId(name), level, amount);
	}
	// The name must be a child in the scene above that carries a UICharacterItem, because both
	// results are dereferenced directly.
	UICharacterItem &Entry(const char *name) const { return *screen.Child(name)->Get<UICharacterItem>(); }
	// What a player reads in a view, a line for each label. Colour tags are kept.
	static std::string Read(const Component &view)
	{
		std::string text;
		for (const Text *label : view.Self().GetAllInChildren<Text>())
			text += label->GetText() + '\n';
		// Each label ends in a line break, so an expected text can include one to prove that
		// nothing follows on that line.
		return text;
	}
	std::string Show(const Shared<CharacterItem> &item, InventoryType type = InventoryType::NonEquipItems)
	{
		details.Setup({item, item->level, type}, character, 0);
		return Read(details);
	}
	// Armour joins the worn items, a shield goes to the left hand and anything else to the right.
	// Nothing is taken off first, so pieces add up over several calls. The caches must be marked
	// after the change, or the totals read later could still be those from before it.
	void Wear(const Shared<CharacterItem> &item)
	{
		if (item->GetArmorItem())
			character->EquipItems().Add(item);
		else
			(item->GetShieldItem() ? character->GetEquipWeapons()->leftHand : character->GetEquipWeapons()->rightHand) =
				item;
		CharacterDataCacheManager::MarkToMakeCaches(*character);
	}

	// Must stay declared before details: members are initialised in order of declaration, and the
	// initialiser of details calls Entry, which reads screen.
	SceneObject &screen;
	UICharacterItem &details = Entry("Details");
	std::shared_ptr<PlayerCharacterData> character = std::make_shared<PlayerCharacterData>();
};

TEST_F(ItemView, DetailsTellWhatAnItemIs)
{
	const struct
	{
		const char *item;
		std::int16_t level;
		// A hidden text must appear nowhere in the view. "Sword</color>\n" proves that level 1
		// prints no suffix, while level 3 prints +2, one less than the level. Ruby bars only a
		// line that ends in "socket".
		std::vector<const char *> shown, hidden;
	} cases[] = {
		{"Sword",
		 1,
		 {"Sword</color>\n", "Physical damage\t8~12", "Condition\t1,000/1,000", "Empty socket"},
		 {"armour", "Needs"}},
		{"Sword", 3, {"Sword</color> +2\n", "Physical damage\t12~16"}, {}},
		{"Shield", 1, {"Physical armour\t12", "Block rate\t+15.00%"}, {"damage\t", "socket"}},
		{"Greatsword",
		 1,
		 {"Needs level\t<color=red>! 3</color>", "Needs Strength\t<color=red>! 0/10"},
		 {"Needs class"}},
		{"Ruby", 1, {"Fire damage\t+2~4", "Fire resistance\t+5.00%"}, {"Condition", "Needs", "socket\n"}},
		{"PetWhistle", 1, {"Call ", "Experience\t0/100"}, {"Condition"}},
		{"FireScroll", 1, {"level 2", "Fire damage over time\t10~15"}, {"Call ", "Experience"}},
		{"Bread", 1, {"Weight\t0.30", "Sells for\t3 gold"}, {"Lv.", "Duration"}},
	};
	for (const auto &c : cases)
	{
		const std::string text = Show(Make(c.item, c.level));
		for (const char *line : c.shown)
			EXPECT_THAT(text, HasSubstr(line));
		for (const char *line : c.hidden)
			EXPECT_THAT(text, Not(HasSubstr(line)));
	}
}

// The names are joined in the order found and compared whole, so an extra, missing or moved button
// fails. The sword is never really worn or stored here; the inventory type passed to Show alone
// decides between its three sets of buttons.
TEST_F(ItemView, OffersTheButtonsThatSuitTheItem)
{
	const struct
	{
		const char *item;
		InventoryType type;
		const char *buttons;
	} cases[] = {
		{"Sword", InventoryType::NonEquipItems, "Equip Drop Refine Socket Dismantle "},
		{"Sword", InventoryType::EquipWeaponRight, "UnEquip Refine Socket "},
		{"Sword", InventoryType::StorageItems, "Fetch "},
		{"RedPotion", InventoryType::NonEquipItems, "Use Drop "},
		{"RustyTrap", InventoryType::NonEquipItems, "Drop Dismantle "},
	};
	for (const auto &c : cases)
	{
		Show(Make(c.item), c.type);
		std::string buttons;
		for (const Button *button : details.Self().Child("Buttons")->GetAllInChildren<Button>())
			buttons += button->Self().Name() + ' ';
		EXPECT_EQ(buttons, c.buttons) << c.item;
	}
}

TEST_F(ItemView, SetEffectsKeepTheirNumbersAndUnknownGemsAreEmptySockets)
{
	const auto boots = Make("WatchmansBoots");
	std::vector<EquipmentBonus> &effects = boots->GetEquipmentItem()->GetEquipmentSet()->effects;
	// The effect at index i belongs to i + 2 pieces. The empty one put at index 1 therefore stands
	// for 3 pieces and pushes the old second effect on to 4. This changes the set itself, not just
	// these boots.
	effects.emplace(effects.begin() + 1); // 3 pieces give nothing more
	// Bread is no gem, so the first socket must read as empty. Ruby sits at the second place,
	// which these boots do not have.
	boots->sockets = {BaseGameData::MakeDataId("Bread"), BaseGameData::MakeDataId("Ruby")};
	Wear(boots);
	std::string text = Show(boots);
	EXPECT_THAT(text, HasSubstr("○ 2 pieces"));
	EXPECT_THAT(text, HasSubstr("Empty socket"));
	EXPECT_THAT(text, Not(HasSubstr("Ruby"))) << "beyond its only socket";

	// With the boots this makes three worn pieces: enough for the mark at 2 to turn filled, not
	// enough for 4.
	Wear(Make("Helmet"));
	Wear(Make("Ring"));
	text = Show(boots);
	EXPECT_THAT(text, HasSubstr("● 2 pieces"));
	EXPECT_THAT(text, Not(HasSubstr("3 pieces"))) << "that effect is empty";
	EXPECT_THAT(text, HasSubstr("○ 4 pieces"));
}

TEST_F(ItemView, EveryPieceGivesWhatItsLinesPromise)
{
	// By the label of the line.
	using Sheet = std::map<std::string, float>;
	// Takes the character's totals keyed by the labels the item view prints. Fractions are scaled
	// by 100 to match printed percentages, so 0.15 becomes 15. By default the stats that come from
	// attributes are subtracted, because a line such as Strength promises the attribute only, not
	// what follows from it. A damage range fills two entries, its upper end under "at most".
	const auto sheet = [&](bool withStatsOfAttributes = false)
	{
		const CharacterDataCache &totals = CharacterDataCacheManager::GetCaches(*character);
		CharacterStats stats = totals.Stats;
		if (!withStatsOfAttributes)
			stats += GameDataHelpers::GetStatsFromAttributes(totals.Attributes) * -1.0f;
		Sheet lines{{"Health", stats.hp},
					{"Mana", stats.mp},
					{"Evasion", stats.evasion},
					{"Move speed", stats.moveSpeed},
					{"Critical rate", stats.criRate * 100.0f},
					{"Block rate", stats.blockRate * 100.0f},
					{"Damage blocked", stats.blockDmgRate * 100.0f}};
		for (const auto &[attribute, amount] : totals.Attributes)
			lines[attribute->Title()] = amount;
		for (const auto &[element, amount] : totals.Resistances)
			lines[element->Title() + " resistance"] = amount * 100.0f;
		for (const auto &[element, amount] : totals.Armors)
			lines[element->Title() + " armour"] = amount;
		for (const auto &[element, amount] : totals.IncreaseDamages)
		{
			lines[element->Title() + " damage"] = amount.min;
			lines[element->Title() + " damage at most"] = amount.max;
		}
		return lines;
	};
	// Taken before anything is worn and with the attributes' stats included: this is the base for
	// lines that give a percentage of a stat.
	const Sheet naked = sheet(true);
	const std::regex tags("</?color[^>]*>");
	// The groups are label, plus sign, first number, percent sign and upper number. "Fire
	// damage\t+2~4" gives "+", 2 and 4; "Physical damage\t8~12" has an empty second group. The
	// anchor keeps out lines such as "Needs Strength".
	const std::regex amountLine("^(Strength|Dexterity|Health|Mana|Evasion|Move speed|Damage blocked|\\w+ rate|"
								"\\w+ resistance|\\w+ armour|\\w+ damage)\t(\\+?)([0-9.]+)(%?)~?([0-9]*)");
	// Labels already measured in percent. "Block rate +15.00%" adds 15 points, whereas +10% on
	// Health would add a tenth of the naked Health.
	const std::regex percentage("resistance|rate|blocked");

	auto &summary = *screen.Child("Sheet")->Get<UICharacter>();
	summary.Show();
	int pieces = 0;
	for (BaseItem *definition : peer->content.All<BaseItem>())
	{
		const auto item = CharacterItem::Create(*definition, static_cast<std::int16_t>(definition->MaxLevel()));
		if (!item->GetEquipmentItem())
			continue;
		++pieces;
		for (int i = 0; i < item->GetEquipmentItem()->MaxSocket(); ++i)
			item->sockets.push_back(BaseGameData::MakeDataId(i % 2 ? "StillWater" : "Ruby"));
		// Wear only adds, so both the armour and the hands of the previous round must be emptied.
		// The Wear calls that follow also mark the caches for this reset.
		character->EquipItems().Clear();
		character->SetEquipWeapons(std::make_shared<EquipWeapons>());
		Wear(Make("Ring")); // so that a piece of its set brings the first effect
		Sheet promised = sheet();
		Wear(item);

		std::string ownLabel;
		MinMaxFloat ownDamage;
		bool isApplied = true;
		for (const std::string &line : Split(std::regex_replace(Show(item), tags, ""), '\n'))
		{
			// A filled mark switches the following lines on, an open one switches them off, and
			// other lines keep the state of the line before. Bonuses of a set effect not yet
			// reached are thus left out of the promise.
			isApplied = line.starts_with("●") || (isApplied && !line.starts_with("○"));
			std::smatch match;
			if (!isApplied || !std::regex_search(line, match, amountLine))
				continue;
			const std::string label = match[1];
			// Damage without a plus sign is the weapon's own. It is kept aside because it is not
			// among the increases that sheet() reads, and is checked against the character sheet
			// further down.
			const bool isOwnDamage = label.ends_with("damage") && match[2] == "";
			const bool isRate = match[4] == "%" && !std::regex_search(label, percentage);
			if (isOwnDamage)
			{
				ownLabel = label;
				ownDamage = {std::stof(match[3]), std::stof(match[5])};
			}
			else
				promised[label] += std::stof(match[3]) * (isRate ? naked.at(label) / 100.0f : 1.0f);
			if (!isOwnDamage && match[5] != "")
				promised[label + " at most"] += std::stof(match[5]);
		}
		Sheet gained = sheet();
		// The braces copy both maps, so the lookups below may insert missing labels as zero
		// without disturbing the walk. Walking both catches a promise that was not kept as well as
		// a gain that no line mentions.
		for (const Sheet &labels : {promised, gained})
			for (const auto &[label, amount] : labels)
				EXPECT_NEAR(gained[label], promised[label], 0.01f) << definition->Name() << ": " << label;

		// On the character sheet a weapon's own damage is joined by the bonuses and by the attributes' share.
		if (!item->GetWeaponItem())
			continue;
		const float share = ItemExtension::GetEffectivenessDamage(item->GetWeaponItem(), character.get());
		summary.SetData(character);
		const std::string hand = std::regex_replace(Read(*summary.uiRightHandDamages), tags, "");
		std::smatch match;
		ASSERT_TRUE(std::regex_search(hand, match, std::regex(ownLabel + "\t([0-9]+)~([0-9]+)"))) << hand;
		// The sheet prints whole numbers, so the tolerance leaves room for rounding by up to a
		// half.
		EXPECT_NEAR(std::stof(match[1]), ownDamage.min + promised[ownLabel] + share, 0.51f) << definition->Name();
		EXPECT_NEAR(std::stof(match[2]), ownDamage.max + promised[ownLabel + " at most"] + share, 0.51f)
			<< definition->Name();
	}
	// Keeps the test from passing on content with hardly any equipment to loop over.
	EXPECT_GT(pieces, 15);
}

// The seconds left are cut down, not rounded: 10.4 reads 10, after three seconds 7.4 reads 7, and
// 0.8 shows nothing instead of 1. The second show replaces an item that is still locked, so its
// remaining time must not carry over.
TEST_F(ItemView, TheLockCountsDownForItsOwnItem)
{
	UICharacterItem &slot = Entry("Slot");
	const auto show = [&](float lock)
	{
		const auto item = Make("PetWhistle");
		item->Lock(lock);
		slot.Setup({item, 1, InventoryType::NonEquipItems}, character, 0);
	};
	show(10.4f);
	EXPECT_EQ(Read(slot), "10\n");
	peer.Run(3.0, 0.1);
	EXPECT_EQ(Read(slot), "7\n");
	show(0.8f);
	EXPECT_EQ(Read(slot), "");
}

TEST_F(ItemView, TheNextLevelShowsItsOwnDamageUpToTheLast)
{
	UICharacterItem &row = Entry("Refining"), &next = Entry("Next");
	row.Setup({Make("Sword"), 1, InventoryType::NonEquipItems}, character, 0);
	// The row holds level 1 and this is level 2, midway between the 8~12 of level 1 and the 12~16
	// of level 3. Level 4 is the last, so there the view must hide.
	EXPECT_THAT(Read(next), HasSubstr("damage\t10~14"));
	row.Setup({Make("Sword", 4), 4, InventoryType::NonEquipItems}, character, 0);
	EXPECT_FALSE(next.IsVisible());
}

TEST_F(ItemView, ToleratesMissingPartsAndUnknownItemsAndFollowsTheLanguage)
{
	character->NonEquipItems().Add(Make("NoSuchItem"));
	character->NonEquipItems().Add(Make("BellringersAmulet"));
	character->EquipItems().Add(Make("NoSuchItem"));
	// The order matters: details comes last here and the amulet was added last to the bag, so
	// details ends up showing the amulet that the checks below read. ForceUpdate runs before this
	// test has given the entry an item, and Setup gets no character.
	for (UICharacterItem *entry : {&Entry("Bare"), &Entry("Refining"), &details})
	{
		entry->ForceUpdate();
		for (const Shared<CharacterItem> &item : character->NonEquipItems())
			entry->Setup({item, 1, InventoryType::NonEquipItems}, nullptr, 0);
		entry->OnClickDrop();
		entry->UseItem();
	}
	for (UIItemPanel *panel : screen.GetAllInChildren<UIItemPanel>(true))
	{
		panel->Show();
		panel->UpdateData(nullptr);
		panel->UpdateData(character);
	}
	EXPECT_THAT(Read(details), HasSubstr("Bellringer"));
	LanguageManager::ChangeLanguage("KOR");
	// No new Setup is made after the change of language; the view has to renew its texts by itself
	// while time runs.
	peer.Run(0.6, 0.1);
	EXPECT_THAT(Read(details), HasSubstr("종지기"));
	EXPECT_THAT(Read(details), HasSubstr("빈 소켓"));

	EXPECT_THAT(Show(Make("NoSuchItem")), HasSubstr(LanguageManager::GetUnknowDescription()));
	// The amulet's socket line must not linger once an unknown item takes its place.
	EXPECT_THAT(Read(details), Not(HasSubstr("소켓")));
}

TEST_F(ItemView, TheBagListsEmptySlotsOnlyWithoutAFilter)
{
	for (const auto &item : {Make("Sword"), CharacterItem::CreateEmptySlot(), Make("Bread"), Make("Wood")})
		character->NonEquipItems().Add(item);
	peer->content.Find<BaseItem>("items/potions/Bread")->category = "Baked";
	auto &bag = *screen.Child("Bag")->Get<UINonEquipItems>();
	bag.UpdateData(character);
	bag.Show();
	EXPECT_EQ(bag.Items().Count(), 4);
	EXPECT_FALSE(bag.Items().Entries().Select(0)) << "an empty slot";

	// Bread is now "Baked" and drops out, and so does the empty slot. Sword and Wood have no
	// category and pass the filter, which leaves 2.
	bag.filterCategories = {"Cooked"};
	bag.UpdateData(character);
	EXPECT_EQ(bag.Items().Count(), 2) << "those without a category";
	driver.Click("Tabs/Food");
	EXPECT_EQ(bag.Items().Count(), 1);
}

TEST_F(ItemView, EveryItemHasAPictureOfItsOwn)
{
	std::map<const Picture *, std::string> owners;
	for (const BaseItem *item : peer->content.All<BaseItem>())
	{
		if (!peer->content.Files().Files().contains(item->Key()))
			continue;
		EXPECT_TRUE(item->icon) << item->Name();
		// If the picture already has an owner, emplace inserts nothing and returns the existing
		// entry, so the message can name the item that had it first.
		const auto [owner, isNew] = owners.emplace(item->icon, item->Name());
		EXPECT_TRUE(isNew) << item->Name() << " looks like " << owner->second;
	}
}

}
}
