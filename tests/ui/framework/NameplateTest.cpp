/*
 * Runs several peers in one process and checks on each of them which characters show a nameplate
 * and what it displays. The host changes the world inside Do, the session then runs long enough
 * for the change to arrive, and every check reads the copy that the peer in question holds.
 * Distance, death, selection, hiding buffs and walls decide whether the canvas is enabled. Running
 * the session between a change and its check is essential, since neither the network nor the
 * plates react at once.
 */
#include <gtest/gtest.h>

#include "control/base/BasePlayerCharacterController.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "tests/support/ControlYard.h"
#include "tests/support/InputDriver.h"
#include "tests/support/TestSession.h"
#include "ui/framework/nameplates/UICharacterEntity.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

namespace
{

// The character must already have its UI, as a missing one is not handled.
UICharacterEntity &PlateOf(const BaseCharacterEntity &character)
{
	return *character.CharacterUI()->Get<UICharacterEntity>();
}

}

TEST(Nameplates, EachPeerSeesThoseNearItsOwnPlayer)
{
	// The boars' activity is switched off so that they stay where the test puts them.
	TestSession session(
		{.files = {{"Still.json", R"({"from": "BoarEntity", "MonsterActivityComponent": {"enabled": false}})"}},
		 .hasControllers = true});
	auto &host = session.Host(), &near = session.Join("<color=red>{0}"), &far = session.Join("Far");
	std::vector<BaseMonsterCharacterEntity *> boars;
	host.Do(
		[&]
		{
			host.Copy(far)->Teleport({60.0f, 0.0f, 0.0f});
			for (int i = 0; i < 50; ++i)
			{
				// The row reaches from x = 0.2 to x = 73.7. Around x = 60 the boars 27 to 49 are
				// within 20 units, so the far peer should see 23 of them.
				SceneObject &boar =
					Instantiate(*host->content.Template("Still"), {static_cast<float>(i) * 1.5f + 0.2f, 0, 3});
				host.Manager().Spawn(boar);
				boars.push_back(boar.Get<BaseMonsterCharacterEntity>());
			}
		});
	const auto expectPlates = [&]
	{
		session.Run(1.5f, 0.05f);
		for (const auto &peer : session.Peers())
		{
			EXPECT_TRUE(PlateOf(*peer->Player()).CacheCanvas().IsEnabled());
			int visible = 0;
			for (const BaseMonsterCharacterEntity *original : boars)
			{
				// Each peer has its own object for a boar; the shared object id connects it to the
				// host's.
				const auto *boar = peer->Manager().Find<BaseMonsterCharacterEntity>(original->GetObjectId());
				ASSERT_NE(boar, nullptr);
				// Measured between this peer's own copies, so the expectation rests on the
				// positions that this peer knows.
				const bool isNear = Distance(boar->Self().Position(), peer->Player()->Self().Position()) <= 20.0f;
				EXPECT_EQ(PlateOf(*boar).CacheCanvas().IsEnabled(), isNear && !boar->IsDead());
				visible += isNear;
			}
			// Makes sure that both near and distant boars were checked. Dead ones count here too.
			EXPECT_TRUE(visible > 5 && visible < 45);
		}
	};
	expectPlates();
	host.Do(
		[&]
		{
			for (BaseMonsterCharacterEntity *boar : boars)
				boar->Teleport(boar->Self().Position() + Vector3(-7.0f, 0.0f, 4.0f));
			// Boar 5 must lose its plate by dying, while boar 6 stays alive with a nearly empty
			// gauge.
			boars[5]->SetCurrentHp(0);
			boars[6]->SetCurrentHp(1);
		});
	expectPlates();
	EXPECT_LT(PlateOf(*near.Manager().Find<BaseCharacterEntity>(boars[6]->GetObjectId())).uiGageHp.Rate(), 0.2f);
	EXPECT_FALSE(PlateOf(*far.Copy(host)).CacheCanvas().IsEnabled());
	// The name holds a color tag and a placeholder. If the tag were obeyed, just "{0}" would
	// remain and the text would be much narrower.
	const TextLayout shown(PlateOf(*host.Copy(near)).uiTextTitle.GetText(), {});
	EXPECT_GT(shown.Size().x, 60.0f) << "a tag in a name is shown, not obeyed";

	// A summon is no foe to its summoner.
	host.Do([&] { boars[7]->Summon(*host.Copy(near), SummonType::Skill, 1); });
	session.Run(1.5f, 0.05f);
	// Boar 8 is the control: an ordinary foe beside the summoned boar 7.
	for (const int i : {7, 8})
	{
		const UICharacterEntity &plate = PlateOf(*near.Manager().Find<BaseCharacterEntity>(boars[i]->GetObjectId()));
		EXPECT_EQ(plate.friendMark->IsActive(), i == 7);
		EXPECT_EQ(plate.enemyMark->IsActive(), i == 8);
	}

	// A wave's monsters all have level 1, however strong they are.
	Ref<SceneObject> wolf;
	host.Do(
		[&]
		{
			wolf = &Instantiate(*host->content.Template("NightRidgeWolfEntity"), {0.0f, 0.0f, 60.0f});
			host.Manager().Spawn(*wolf);
		});
	session.Run(0.2f, 0.05f);
	EXPECT_FALSE(PlateOf(*wolf->Get<BaseCharacterEntity>()).uiTextLevel.GetObject()->IsActiveSelf());
	EXPECT_TRUE(PlateOf(*boars[8]).uiTextLevel.GetObject()->IsActiveSelf());
	host.Do([&] { wolf->Get<BaseMonsterCharacterEntity>()->NetworkDestroy(); });

	// A character that a buff hides keeps a plate only for its owner.
	for (const auto &peer : session.Peers())
		const_cast<Buff &>(peer->App().content.Find<BaseSkill>("WarCry")->GetBuff()).isHide = true;
	// The flag was set in the content of every peer, because each one looks the buff up in its
	// own.
	host.Do([&] { host.Copy(near)->ApplyBuff(BaseGameData::MakeDataId("WarCry"), BuffType::SkillBuff, 1, nullptr); });
	session.Run(1.0f, 0.05f);
	EXPECT_FALSE(PlateOf(*host.Copy(near)).CacheCanvas().IsEnabled());
	EXPECT_TRUE(PlateOf(*near.Player()).CacheCanvas().IsEnabled());
}

TEST(Nameplates, EveryPeerSeesTheCastBarFill)
{
	TestSession session({.hasControllers = true});
	auto &host = session.Host(), &caster = session.Join("Ada");
	session.Join("Ben");
	const int fireBolt = host->content.Find<BaseSkill>("FireBolt")->DataId(); // cast in 1.5 s
	// The host grants the skill, and the run that follows lets the caster learn of it before
	// asking to use it.
	host.Do([&] { host.Copy(caster)->Skills().Add(CharacterSkill::Create(fireBolt, 1)); });
	session.Run(1.0f, 0.05f);
	// Set after the preparations, so the delay affects the cast itself.
	session.Link() = {.delay = 0.15};
	caster.Do([&] { caster.Player()->SkillComponent().RequestUseSkill(fireBolt, false); });
	session.Run(1.0f, 0.05f);
	for (const auto &peer : session.Peers())
	{
		const UICharacterEntity &plate = PlateOf(*peer->Copy(caster));
		EXPECT_TRUE(plate.uiSkillCastContainer->IsActive());
		// After 1 s a cast of 1.5 s would be at 0.67 without any delay, and at 0.47 if 0.3 s were
		// lost on a way there and back. The tolerance covers both.
		EXPECT_NEAR(plate.imageSkillCastGage->Fill(), 0.5f, 0.2f);
	}
	// By now 2.5 s have passed since the request, more than cast and delay together, so the bar
	// has to be gone everywhere.
	session.Run(1.5f, 0.05f);
	for (const auto &peer : session.Peers())
		EXPECT_FALSE(PlateOf(*peer->Copy(caster)).uiSkillCastContainer->IsActive());
}

TEST(Nameplates, VisibleWhenSelectedNeedsTheSelectionAndTheDistance)
{
	TestSession session(
		{.files = {{"Still.json", R"({"from": "BoarEntity", "MonsterActivityComponent": {"enabled": false}})"}},
		 .hasControllers = true});
	auto &host = session.Host();
	// Makes the host's application current for the whole test, which Singleton() and the key press
	// below depend on.
	const PeerScope scope(host.App());
	SceneObject &boar = Instantiate(*host->content.Template("Still"), {0.0f, 0.0f, 8.0f});
	host.Manager().Spawn(boar);
	session.Run(0.2f, 0.05f);
	UICharacterEntity &plate = PlateOf(*boar.Get<BaseCharacterEntity>());
	plate.visibility = UIBaseGameEntity::Visibility::VisibleWhenSelected;
	const auto isVisible = [&]
	{
		// Gives the plate time to notice the change before it is read.
		session.Run(0.6f, 0.05f);
		return plate.CacheCanvas().IsEnabled();
	};
	EXPECT_FALSE(isVisible());
	InputDriver(host).Press(Key::Tab);
	ASSERT_EQ(BasePlayerCharacterController::Singleton()->SelectedEntity(), plate.Data().Get());
	EXPECT_TRUE(isVisible());
	// The boar is still selected but stands about 8 units away, so the distance alone now hides
	// the plate.
	plate.visibleDistance = 0.1f;
	EXPECT_FALSE(isVisible());
}

TEST(Nameplates, WhatHidesSomebodyHidesTheName)
{
	// The camera looks through a player's wall, which it fades.
	const ControlYard yard({.things = R"(
		"Faded": {"layer": 10, "position": [0, 1.5, -2], "BoxCollider": {"size": [9, 4, 0.2]}},
		"InTheOpen": {"from": "Elder", "position": [-4, 0, 6]},
		"UnderASign": {"from": "Elder", "position": [0, 0, 9]},
		"Sign": {"position": [0, 2.7, 7], "BoxCollider": {"size": [3, 1.2, 0.2]}},
		"BehindAWall": {"from": "Elder", "position": [6, 0, 9]},
		"Wall": {"position": [5, 2, 7], "BoxCollider": {"size": [3, 4, 0.2]}})"});
	// The sign spans heights 2.1 to 3.3, so it covers the space above the body and leaves the
	// character in view. The wall spans 0 to 4 and covers all of it.
	for (const auto &[name, isShown] : {std::pair{"InTheOpen", true}, {"UnderASign", true}, {"BehindAWall", false}})
		EXPECT_EQ(yard.Find(name)->GetInChildren<UIBaseGameEntity>()->CacheCanvas().IsEnabled(), isShown) << name;
}
}
