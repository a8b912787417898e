#pragma once

#include <string>
#include <vector>

#include "character/inventory/CharacterItem.h"
#include "core/game/GameInstance.h"
#include "tests/support/PeerScope.h"
#include "tests/support/SmallGame.h"
#include "tests/support/TestWorld.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

// A host and its guests on a flat arena, with real characters and a small game of round numbers (see CombatWorld.cpp).
// Every attack hits and is neither critical nor blocked, and nobody regenerates or starves. An attack takes 1 s at
// attack speed 1 and lands after 0.4 s; a skill lands after 0.3 s. Players with the same party id are allies.
//
//   CombatWorld world;
//   auto &guest = world.Join();
//   auto &hero = world.AddHero(guest);
//   auto &wolf = world.AddMonster("WolfEntity", {0, 0, 1});
//   world.Wield(hero, "Sword");
//   world.Run(0.2f);
//   world.On(guest, hero)->AttackComponent().RequestAttack(false);
//
// The host is the current peer. Characters returned by Add... are the host's.
class CombatWorld : public TestWorld
{
public:
	struct Settings
	{
		TestPeer::Files files = {}; // added to the small game; one with the same name replaces its file
		LinkConditions link = {};
		InventorySystem inventorySystem = InventorySystem::Simple;
		bool isServerOnly = false;
	};

	// A peer's replica of an entity. That peer is current for as long as this object lives.
	template <class T> class Replica
	{
	public:
		Replica(Peer &peer, ObjectId id) : scope(peer.App()), entity(peer.Get<T>(id)) {}
		T *operator->() const { return entity; }
		T &operator*() const { return *entity; }
		explicit operator bool() const { return entity != nullptr; }

	private:
		PeerScope scope;
		T *entity;
	};

	CombatWorld();
	explicit CombatWorld(Settings settings);

	Peer &Join();
	void Leave(Peer &guest);

	// A level 1 "Hero" with 100 hp, 50 mp, no fatigue and no items, facing +z. A peer may own any number of them.
	BasePlayerCharacterEntity &AddHero(Peer &owner, Vector3 position = Zero, const std::string &entity = "HeroEntity");
	// "DummyEntity" (1000 hp) has no AI. "WolfEntity" (50 hp, 40 exp, drops 2 "Fang") bites back for 5.
	BaseMonsterCharacterEntity &AddMonster(const std::string &entity, Vector3 position);
	template <class T> static Replica<T> On(Peer &peer, const T &entity) { return {peer, entity.GetObjectId()}; }

	// These write the server's data directly. Give returns the inventory index of the new stack.
	static std::int16_t Give(BaseCharacterEntity &character, std::string_view item, int amount = 1);
	static void Wield(BaseCharacterEntity &character, std::string_view item, bool isLeftHand = false);
	static void Teach(BaseCharacterEntity &character, std::string_view skill, int level = 1);
	// A hit that bypasses attack timing and delivery. `attacker` may be null.
	static void Hit(BaseCharacterEntity &target, IGameEntity *attacker, float damage);

	// Lets monsters walk. It takes a moment, so the arena has no navmesh by default.
	void BakeNavigation();
	// The game messages that a peer has received since the last call.
	std::vector<GameMessage> TakeMessages(Peer &peer);
};

}
