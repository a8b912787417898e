#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "character/inventory/CharacterItem.h"
#include "character/records/PlayerCharacterData.h"
#include "core/game/GameInstance.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// A peer with a handful of items, skills and one class, made for numbers that are easy to follow.
class SmallGame
{
public:
	explicit SmallGame(InventorySystem inventorySystem = InventorySystem::Simple, const TestPeer::Files &more = {});

	GameInstance &Game() { return *GameInstance::Singleton(); }
	// A hero of level 1: 100 hp, 50 mp, 5 strength that gives 10 hp a point, 10 slots.
	void MakeHero(PlayerCharacterData &hero);

	TestPeer peer;
};

std::int32_t IdOf(std::string_view name);
Shared<CharacterItem> Item(std::string_view name, int amount = 1, int level = 1);

}
