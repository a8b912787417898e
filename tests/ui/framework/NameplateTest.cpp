#include <gtest/gtest.h>

#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"
#include "tests/support/TestSession.h"
#include "ui/framework/nameplates/UICharacterEntity.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

namespace
{

UICharacterEntity &PlateOf(const BaseCharacterEntity &character)
{
	return *character.CharacterUI()->Get<UICharacterEntity>();
}

}

TEST(Nameplates, EachPeerSeesThoseNearItsOwnPlayer)
{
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
				const auto *boar = peer->Manager().Find<BaseMonsterCharacterEntity>(original->GetObjectId());
				ASSERT_NE(boar, nullptr);
				const bool isNear = Distance(boar->Self().Position(), peer->Player()->Self().Position()) <= 20.0f;
				EXPECT_EQ(PlateOf(*boar).CacheCanvas().IsEnabled(), isNear && !boar->IsDead());
				visible += isNear;
			}
			EXPECT_TRUE(visible > 5 && visible < 45);
		}
	};
	expectPlates();
	host.Do(
		[&]
		{
			for (BaseMonsterCharacterEntity *boar : boars)
				boar->Teleport(boar->Self().Position() + Vector3(-7.0f, 0.0f, 4.0f));
			boars[5]->SetCurrentHp(0);
			boars[6]->SetCurrentHp(1);
		});
	expectPlates();
	EXPECT_LT(PlateOf(*near.Manager().Find<BaseCharacterEntity>(boars[6]->GetObjectId())).uiGageHp.Rate(), 0.2f);
	EXPECT_FALSE(PlateOf(*far.Copy(host)).CacheCanvas().IsEnabled());
	const TextLayout shown(PlateOf(*host.Copy(near)).uiTextTitle.GetText(), {});
	EXPECT_GT(shown.Size().x, 60.0f) << "a tag in a name is shown, not obeyed";

	// A character that a buff hides keeps a plate only for its owner.
	for (const auto &peer : session.Peers())
		const_cast<Buff &>(peer->App().content.Find<BaseSkill>("WarCry")->GetBuff()).isHide = true;
	host.Do([&] { host.Copy(near)->ApplyBuff(BaseGameData::MakeDataId("WarCry"), BuffType::SkillBuff, 1, nullptr); });
	session.Run(1.0f, 0.05f);
	EXPECT_FALSE(PlateOf(*host.Copy(near)).CacheCanvas().IsEnabled());
	EXPECT_TRUE(PlateOf(*near.Player()).CacheCanvas().IsEnabled());
}

}
