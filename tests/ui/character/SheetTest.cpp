#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/records/CharacterBuff.h"
#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSummon.h"
#include "character/stats/CharacterDataCache.h"
#include "control/base/ButtonActivators.h"
#include "core/actors/BaseCharacter.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/widgets/ScrollView.h"
#include "tests/support/ControlYard.h"
#include "tests/ui/UiFixture.h"
#include "ui/character/buffs/UICharacterBuffs.h"
#include "ui/character/equipment/ImageBasedOnEquippedWeaponType.h"
#include "ui/character/equipment/UIAmmoAmount.h"
#include "ui/character/skills/UICharacterSkills.h"
#include "ui/character/stats/ImageBasedOnPlayingCharacterClass.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/character/stats/UICharacterAttribute.h"
#include "ui/character/stats/UICharacterStats.h"
#include "ui/character/summons/UICharacterSummons.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro
{

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

int SheetId(const char *name)
{
	return BaseGameData::MakeDataId(name);
}

// The texts that are visible under an object, one to a line.
std::string VisibleTexts(const SceneObject &object)
{
	std::string all;
	for (const Text *text : object.GetAllInChildren<Text>())
		if (text->Self().IsActive())
			all += text->GetText() + '\n';
	return all;
}

class AmountViews : public UiFixture
{
protected:
	template <class View> View &Make()
	{
		auto &view = SceneObject::Make(*peer, "View").Add<View>();
		all = &SceneObject::Make(*peer, "All").Add<Text>();
		own = &SceneObject::Make(*peer, "Own").Add<Text>();
		return view;
	}
	template <class T> T *Asset(const char *name) { return peer->content.Find<T>(name); }

	Ref<Text> all, own;
};

// A guest with the game's HUD.
class Sheet : public testing::Test
{
protected:
	Sheet() { yard.guest.Make<LanguageManager>("Languages"); }

	template <class F> void OnHost(F &&action)
	{
		yard.session.Host().Do([&] { action(yard.PlayerOnHost()); });
		yard.Run(0.7f);
	}
	template <class T> T &Window(const char *name) { return *yard.Find<T>(name); }

	ControlYard yard{{.frameRate = 20.0f}};
};

}

TEST_F(AmountViews, AnOwnLabelFallsBackToItsZeroText)
{
	auto &view = Make<UIAttributeAmounts>();
	Attribute *strength = Asset<Attribute>("Strength");
	view.uiTextAllAmounts = all.Get();
	view.textAmounts = {{strength, own.Get()}};
	using Mode = UIAttributeAmounts::DisplayType;
	const struct
	{
		Mode mode;
		bool isBonus;
		float amount;
		const char *text;
	} cases[] = {
		{Mode::Simple, true, 1200.0f, "Strength\t+1,200"},
		{Mode::Simple, true, 0.0f, "Strength\t+0"},
		{Mode::Rate, false, 0.05f, "Strength\t5.00%"},
		{Mode::Rate, true, 0.0f, "Strength\t+0.00%"},
		{Mode::Requirement, false, 12.0f, "Strength\t<color=red>! 0/12</color>"},
		{Mode::Requirement, false, 0.0f, "Strength\t0/0"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.text);
		AttributeAmounts amounts;
		amounts[strength] = c.amount;
		amounts[Asset<Attribute>("Dexterity")] = 0.0f;
		view.displayType = c.mode;
		view.isBonus = c.isBonus;
		view.SetData(amounts);
		EXPECT_EQ(own->GetText(), c.text);
		EXPECT_EQ(all->GetText(), c.amount != 0.0f ? c.text : "");
		EXPECT_EQ(all->Self().IsActive(), c.amount != 0.0f);
	}
}

TEST_F(AmountViews, ElementsShowTheirAmountsAndSum)
{
	DamageElement *fire = Asset<DamageElement>("Fire"), *physical = GameInstance::Singleton()->DefaultDamageElement();
	auto &damages = Make<UIDamageElementAmounts>();
	damages.uiTextAllAmounts = all.Get();
	damages.uiTextSumDamage = own.Get();
	DamageAmounts amounts;
	amounts[fire] = {5.0f, 10.0f};
	amounts[physical] = {0.0f, 2.0f};
	damages.SetData(amounts);
	EXPECT_EQ(all->GetText(), "Fire damage\t5~10\nPhysical damage\t0~2");
	EXPECT_EQ(own->GetText(), "5~12");

	auto &inflictions = Make<UIDamageElementInflictions>();
	inflictions.uiTextAllAmounts = all.Get();
	inflictions.textAmounts = {{nullptr, own.Get()}};
	ElementAmounts rates;
	rates[physical] = 1.5f;
	rates[fire] = 0.25f;
	inflictions.SetData(rates);
	EXPECT_EQ(all->GetText(), "Extra weapon damage\t150%\nWeapon damage as Fire\t25%");
	EXPECT_EQ(own->GetText(), "Extra weapon damage\t150%") << "a pair without an element is the default element's";

	auto &stats = Make<UICharacterStats>();
	stats.uiTextStats = all.Get();
	stats.uiTextAtkSpeed = own.Get();
	stats.SetData({.criRate = 0.05f, .moveSpeed = 1.0f, .slotLimit = 2.0f});
	EXPECT_EQ(all->GetText(), "Critical rate\t5.00%\nBag slots\t2\nMove speed\t1.00");
	EXPECT_EQ(own->GetText(), "Attack time\t0.00");
}

TEST_F(AmountViews, WindowsBearNoDataUnknownDataAndNoWidgets)
{
	const auto stranger = std::make_shared<PlayerCharacterData>();
	stranger->SetDataId(SheetId("Warrior"));
	stranger->Skills().Add(CharacterSkill::Create(77, 2));
	stranger->Summons().Add(CharacterSummon::Create(SummonType::Pet, 78));
	for (const BuffType type : {BuffType::PotionBuff, BuffType::SpawnBuff})
	{
		stranger->Buffs().Add(CharacterBuff::Create(type, 79, 1));
		stranger->Buffs()[stranger->Buffs().Count() - 1]->buffRemainsDuration = 5.0f;
	}
	const auto classless = std::make_shared<PlayerCharacterData>();

	SceneObject &bare = SceneObject::Make(*peer, "Bare");
	auto &sheet = peer.Make<UICharacter>("CharacterSheet");
	auto &summons = peer.Make<UICharacterSummons>("SummonList");
	auto &details = peer.Make<UICharacterSkill>("SkillDetails");
	auto &buffs = peer.Make<UICharacterBuffs>("BuffIcons");
	for (const CharacterRef &character : {CharacterRef(), CharacterRef(classless), CharacterRef(stranger)})
	{
		for (UICharacter *ui : {&sheet, &bare.GetOrAdd<UICharacter>()})
			ui->SetData(character);
		for (UICharacterSummons *ui : {&summons, &bare.GetOrAdd<UICharacterSummons>()})
			ui->UpdateData(character);
		for (UICharacterBuffs *ui : {&buffs, &bare.GetOrAdd<UICharacterBuffs>()})
			ui->UpdateData(character);
		for (UICharacterSkill *ui : {&details, &bare.GetOrAdd<UICharacterSkill>()})
			ui->Setup({stranger->Skills()[0], 2}, character, 0);
		bare.GetOrAdd<UICharacterSkills>().UpdateData(character);
		sheet.Show();
		summons.Show();
		peer.Frames(2, 0.6);
		EXPECT_EQ(buffs.Entries().Count(), character.Get() == stranger.get() ? 2 : 0);
	}
	EXPECT_THAT(VisibleTexts(summons.Self()), HasSubstr(LanguageManager::GetUnknowTitle()));
	EXPECT_EQ(details.uiTextTitle.GetText(), LanguageManager::GetUnknowTitle());

	sheet.Hide();
	LanguageManager::ChangeLanguage("KOR");
	sheet.Show();
	EXPECT_THAT(VisibleTexts(sheet.Self()), HasSubstr("체력\t"));
	sheet.SetData(nullptr);
	EXPECT_THAT(VisibleTexts(sheet.Self()), testing::Not(HasSubstr("체력")));
	EXPECT_EQ(sheet.uiTextWeaponDamages.GetText(), "공격력\t0~0");
}

TEST(HudPictures, FollowTheWeaponInHand)
{
	ControlYard yard({.player = "MarshfolkMale", .isMobile = true, .frameRate = 20.0f});
	const SceneObject &hud = BaseUISceneGameplay::Singleton()->Self();
	const UIAmmoAmount &ammo = *hud.GetInChildren<UIAmmoAmount>();
	const Image &ammunition = *ammo.GetInChildren<ImageBasedOnEquippedWeaponType>()->image;
	const Image &attack = *hud.FindDescendant("Controls")->GetInChildren<ImageBasedOnEquippedWeaponType>()->image;
	EXPECT_EQ(hud.GetInChildren<ImageBasedOnPlayingCharacterClass>()->image->GetPicture(),
			  GetDatabase(yard.Player())->icon);
	const struct
	{
		const char *slot; // tapped first
		const char *picture, *ammunition, *ammo;
	} cases[] = {{nullptr, "Bow", "Arrows", "100\n"},
				 {"Slot7", "RiflePicture", "BulletPicture", "5\n35\n"},
				 {"Slot7", "FistPicture", "Arrows", ""}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.picture);
		if (c.slot)
			yard.Click(c.slot, 0.1f);
		yard.Run(4.0f); // the rifle is loaded meanwhile
		EXPECT_EQ(attack.GetPicture()->Name(), c.picture);
		EXPECT_EQ(ammunition.GetPicture()->Name(), c.ammunition);
		EXPECT_EQ(VisibleTexts(ammo.Self()), c.ammo);
	}
}

TEST_F(Sheet, SpendsPointsAndFollowsTheLevel)
{
	yard.Press(Key::H);
	auto &sheet = Window<UICharacter>("CharacterWindow");
	const UICharacterAttribute &strength = *sheet.uiCharacterAttributes[0].ui;
	const SceneObject &raise = *strength.Self().Child("Raise");
	OnHost(
		[](auto &player)
		{
			player.SetStatPoint(
				static_cast<std::int16_t>(player.StatPoint() + 1 - AttributeExtension::AvailableStatPoints(player)));
		});
	EXPECT_EQ(sheet.uiTextStatPoint.GetText(), "Points 1");
	ASSERT_TRUE(raise.IsActive());
	const float before = strength.Amount();
	yard.Click(Vector2(raise.Position()));
	yard.Run(0.7f);
	EXPECT_EQ(strength.Amount(), before + 1.0f);
	EXPECT_FALSE(raise.IsActive());

	OnHost([](auto &player) { player.SetLevel(9); });
	EXPECT_THAT(VisibleTexts(sheet.Self()),
				HasSubstr("Health\t" + FormatNumber(yard.Player().Caches().Stats.hp, 0) + '\n'));
}

TEST_F(Sheet, HalfAPointDoesNotLookLikeEnough)
{
	OnHost([](auto &player) { player.SetLevel(4); });
	auto &needs = SceneObject::Make(yard.Player().App(), "Needs").Add<UIAttributeAmounts>();
	needs.uiTextAllAmounts = &needs.Self().Add<Text>();
	needs.displayType = UIAttributeAmounts::DisplayType::Requirement;
	AttributeAmounts amounts;
	amounts[yard.Player().App().content.Find<Attribute>("Dexterity")] = 7.0f; // they have 6.5
	needs.SetData(amounts);
	EXPECT_EQ(needs.uiTextAllAmounts.GetText(), "Dexterity\t<color=red>! 6/7</color>");
}

TEST_F(Sheet, ASkillIsRaisedAndUsedFromItsDetails)
{
	OnHost([](auto &player) { player.SetSkillPoint(1); });
	yard.Press(Key::K);
	auto &window = Window<UICharacterSkills>("SkillsWindow");
	ASSERT_TRUE(window.Entries().Select(SheetId("Heal")));
	UICharacterSkill &details = *window.uiSkillDialog;
	yard.Run(0.2f);
	EXPECT_THAT(VisibleTexts(details.Self()),
				testing::AllOf(HasSubstr("Restores health\t60"), HasSubstr("At level 2\nRestores health\t80")));
	const SceneObject &buttons = *details.Self().Child("Buttons"), &use = *buttons.Child("Usable")->Child("Use");
	EXPECT_FALSE(use.IsActive());

	yard.Click(Vector2(buttons.Child("Raise")->Position()));
	yard.Run(0.7f);
	ASSERT_TRUE(details.IsVisible() && use.IsActive());
	EXPECT_EQ(details.Level(), 2);
	yard.Click(Vector2(use.Position()));
	yard.Run(2.5f);
	EXPECT_THAT(yard.requests, ElementsAre("AddSkill", "UseSkill")) << "without an aim position";
	EXPECT_GT(details.CoolDownRemainsDuration(), 1.0f);

	auto &page = *details.Self().Child("Page")->Get<ScrollView>();
	page.maxHeight = 60.0f;
	page.InvalidateLayout();
	yard.Run(0.1f);
	page.ScrollToBottom();
	ASSERT_GT(page.ScrollOffset(), 0.0f);
	ASSERT_TRUE(window.Entries().Select(SheetId("Fishing")));
	EXPECT_EQ(page.ScrollOffset(), 0.0f);
	EXPECT_EQ(details.CoolDownRemainsDuration(), 0.0f) << "another skill doesn't inherit the countdown";
	window.filterSkillTypes = {SkillType::CraftItem};
	window.UpdateData(&yard.Player());
	EXPECT_FALSE(details.IsVisible());
}

TEST(SkillPoints, WindowDotAndServerAgreeOnWhatCanBeRaised)
{
	for (const char *race : {"HumanMale", "MarshfolkMale"})
	{
		ControlYard yard({.player = race, .frameRate = 20.0f});
		const auto &dot = *BaseUISceneGameplay::Singleton()->GetInChildren<SkillPointActivator>(true);
		yard.Press(Key::K);
		auto &rows = yard.Find<UICharacterSkills>("SkillsWindow")->Entries().GetManager();
		const auto give = [&](int level)
		{
			yard.session.Host().Do(
				[&]
				{
					yard.PlayerOnHost().SetLevel(static_cast<std::int16_t>(level));
					yard.PlayerOnHost().SetSkillPoint(1);
				});
			yard.Run(0.7f);
		};
		// Returns whether the server has raised the skill.
		const auto raise = [&](const UICharacterSkill &row)
		{
			const BaseSkill &skill = *row.Skill();
			const int before = GetLearnedSkillLevel(yard.Player(), skill.DataId());
			const bool isOffered = row.Self().Child("Raise")->IsActive();
			EXPECT_TRUE(dot.CanActivate() || !isOffered);
			yard.Player().Progression().RequestAddSkill(skill.DataId());
			yard.Run(0.2f);
			const bool isRaised = GetLearnedSkillLevel(yard.Player(), skill.DataId()) > before;
			EXPECT_EQ(isOffered, isRaised) << skill.Name() << " after " << before;
			return isRaised;
		};
		for (const int level : {1, 4, 8, 50})
		{
			give(level);
			for (int i = 0; i < rows.Count(); ++i)
				while (raise(*rows.Get(i)))
					give(level);
			EXPECT_FALSE(dot.CanActivate()) << level;
		}
		for (int i = 0; i < rows.Count(); ++i)
			EXPECT_EQ(rows.Get(i)->Level(), 1 + rows.Get(i)->Skill()->maxLevel) << rows.Get(i)->Skill()->Name();
	}
}

TEST_F(Sheet, ABuffKeepsItsDetailsOpenUntilItEnds)
{
	OnHost([](auto &player) { player.ApplyBuff(SheetId("FireBolt"), BuffType::SkillDebuff, 1, &player); });
	UICharacterBuffs &buffs =
		*BaseUISceneGameplay::Singleton()->Self().Child("Own")->Get<UICharacter>()->uiCharacterBuffs;
	ASSERT_EQ(buffs.Entries().Count(), 1);
	yard.Click(Vector2(buffs.Entries().GetManager().Get(0)->Self().Position()));
	int changes = 0;
	buffs.uiBuffDialog->onShow.Add(nullptr, [&] { ++changes; });
	buffs.uiBuffDialog->onHide.Add(nullptr, [&] { ++changes; });
	const float before = buffs.uiBuffDialog->BuffRemainsDuration();
	yard.Run(1.2f);
	EXPECT_THAT(VisibleTexts(buffs.uiBuffDialog->Self()), HasSubstr("Fire damage over time\t8~12"));
	EXPECT_NEAR(buffs.uiBuffDialog->BuffRemainsDuration(), before - 1.2f, 0.3f);
	EXPECT_EQ(changes, 0);
	yard.Run(3.0f);
	EXPECT_TRUE(buffs.Entries().IsEmpty());
	EXPECT_FALSE(buffs.uiBuffDialog->IsVisible());
}

TEST_F(Sheet, SummonsStackBehindThePetWhichCanBeSentAway)
{
	OnHost(
		[](auto &player)
		{
			for (const SummonType type : {SummonType::Skill, SummonType::Skill, SummonType::Pet, SummonType::Skill})
			{
				const auto summon =
					CharacterSummon::Create(type, SheetId(type == SummonType::Pet ? "PetWhistle" : "SummonWolf"));
				summon->Summon(player, 1, type == SummonType::Pet ? 0.0f : 90.0f);
				player.Summons().Add(summon);
			}
		});
	yard.Run(5.0f); // the window is filled while it is hidden
	yard.Press(Key::U);
	auto &window = Window<UICharacterSummons>("SummonsWindow");
	auto &entries = window.Entries().GetManager();
	ASSERT_EQ(entries.Count(), 2);
	EXPECT_THAT(VisibleTexts(entries.Get(1)->Self()),
				testing::AllOf(HasSubstr("× 3\n"), testing::ContainsRegex("1:2[45]")));
	entries.Select(1);
	window.uiSummonDialog->OnClickUnSummon();
	EXPECT_THAT(yard.requests, testing::IsEmpty());

	entries.Select(0);
	yard.Run(0.7f);
	EXPECT_EQ(window.uiSummonDialog->SummonRemainsDuration(), 0.0f) << "a pet doesn't inherit the countdown";
	EXPECT_TRUE(window.uiSummonDialog->uiCharacter->IsVisible());
	yard.Click("Dismiss");
	yard.Run(0.5f);
	EXPECT_EQ(entries.Count(), 1);
	EXPECT_FALSE(window.uiSummonDialog->IsVisible());
}

}
