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

// A test peer with a few items, skills and one class, using round numbers.
class SmallGame
{
public:
	explicit SmallGame(InventorySystem inventorySystem = InventorySystem::Simple, const TestPeer::Files &more = {});

	GameInstance &Game() { return *GameInstance::Singleton(); }
	// A level 1 hero: 100 hp, 50 mp, 5 strength at 10 hp per point, 10 slots.
	void MakeHero(PlayerCharacterData &hero);

	TestPeer peer;
};

std::int32_t IdOf(std::string_view name);
Shared<CharacterItem> Item(std::string_view name, int amount = 1, int level = 1);

}
