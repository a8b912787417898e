#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "core/actors/PlayerCharacter.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemTables.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

// Boots the shipped content headless, from the first scene to the home scene.
TEST(Content, StartsTheGame)
{
	RegisterAllClasses();
	TestPeer peer(TestPeer::GameContent());
	ASSERT_TRUE(peer->scenes.LoadNow("Start"));
	peer.Run(1.0);
	EXPECT_EQ(peer->scenes.ActiveName(), GameInstance::Singleton()->HomeSceneName());
	EXPECT_TRUE(peer->content.Problems().empty());

	for (const BaseItem *item : peer->content.All<BaseItem>())
		EXPECT_EQ(GameInstance::Items().Find(item->DataId()), item) << item->Name();
	// An attribute reset skips the first attribute.
	EXPECT_EQ(GameInstance::Attributes().begin()->second->Id(), "Age");
	// Without these a character would lose health constantly, or be unable to spend points or carry items.
	for (const auto &[id, player] : GameInstance::PlayerCharacters())
	{
		SCOPED_TRACE(player->Name());
		const CharacterStats stats = player->GetCharacterStats(1);
		for (const float stat : {stats.pirodo, stats.food, stats.water, stats.weightLimit, stats.hp})
			EXPECT_GE(stat, 100);
		EXPECT_GE(player->GetCharacterAttributes(1).Get(GameInstance::Attributes().begin()->second), 100);
		EXPECT_NE(player->StartMap(), nullptr);
	}
}
