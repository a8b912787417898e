/*
 * Runs a host and its guests in one process and checks how pieces are built, shared, locked, used,
 * damaged and saved. Homestead serves most tests: Build puts a piece straight into the host's
 * registry, while AskFor sends a client's request and so meets the server's rules. Messages travel
 * only while the session runs, so a test acts on one peer, waits, and then reads the host's
 * objects or a guest's copies. BuiltThings turns a peer's scene into sorted text, so that peers,
 * or one host before and after a restart, can be compared. The last tests follow what campfires,
 * plots, pens and stables do with their items.
 */
#include <gmock/gmock.h>

#include <thread>

#include "character/inventory/Inventory.h"
#include "core/items/IItem.h"
#include "core/util/GenericUtils.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "entity/movement/BaseEntityMovement.h"
#include "entity/vehicles/VehicleEntity.h"
#include "session/manager/BuildingRegistry.h"
#include "session/storage/StorageService.h"
#include "tests/support/SmallGame.h"
#include "tests/support/TestSession.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/DoorEntity.h"
#include "world/buildings/LineOfSight.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/dealing/PlayerDealing.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/player/PlayerStorage.h"
#include "world/spawning/WaveSpawnArea.h"

namespace Talvaro
{

namespace
{

using Peer = TestSession::Peer;

// The floor of a foundation lies this far above the foundation's own position, so whatever stands
// on it is placed at this height.
constexpr float floorHeight = 0.21f;

// A session on flat ground that has the game's crops. Everybody stands at the origin.
class Homestead : public TestSession
{
public:
	// The ground box is 2 high and centred at y = -1, so its top lies at 0. It is 48 wide, so the
	// land ends at 24 from the origin on each side.
	explicit Homestead(LinkConditions conditions = {})
		: TestSession({.files = {{"scenes/FieldScene.json", R"({"children": {
			"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [48, 2, 48]}}, "Homestead": "Map01Homestead",
			"Workshop": {"from": "Map01Workshop", "position": [-14, 0, 16]}}})"}},
					   .link = conditions}),
		  host(Host())
	{
		host->MakeCurrent();
		// It is built once here, before a test has placed any piece.
		host->Get<Navigation>().Build();
	}

	Peer &host;

	// Steps of 0.1 s are too coarse for tests that follow a movement, which call Run with smaller
	// ones.
	void Wait(float seconds) { Run(seconds, 0.1f); }
	BuildingRegistry &Buildings() { return host.Manager().Buildings(); }

	// Gives the player an item and returns its slot once it has arrived.
	std::int16_t Give(Peer &player, const char *item, int amount = 1)
	{
		// The count is read from the player's own copy of the bag and not from the host's, because
		// the slot returned below will be used in that player's requests.
		const auto count = [&] { return player.Do([&] { return CountNonEquipItems(*player.Player(), IdOf(item)); }); };
		const int before = count();
		host.Do([&] { IncreaseItems(*host.Copy(player), NewItem(item, amount)); });
		RunUntil([&] { return count() > before; });
		return static_cast<std::int16_t>(player.Do([&] { return IndexOfNonEquipItem(*player.Player(), IdOf(item)); }));
	}
	// As if the player had built it, but anywhere. Returns the host's copy.
	template <class T = BuildingEntity>
	T &Build(Peer &builder, const char *item, Vector3 at, float yaw = 0.0f, const BuildingEntity *parent = nullptr)
	{
		// Creating items and buildings has to happen as the host, whichever peer the piece is for.
		const PeerScope scope(host.App());
		const Ref<IBuildingEntity> prefab = NewItem(item, 1)->GetBuildingItem()->BuildingEntity();
		BuildingSaveData record;
		record.id = GenericUtils::GetUniqueId();
		// Parents are linked by their building id, which is saved, and not by the object id used
		// in requests.
		record.parentId = parent ? parent->Id() : "";
		record.dataId = prefab->DataId();
		// A new piece starts unharmed, so tests can take an HpRate below 1 as proof of a hit.
		record.currentHp = dynamic_cast<BuildingEntity &>(*prefab).maxHp;
		record.position = at;
		record.rotation = FromEuler({0.0f, yaw, 0.0f});
		// The builder counts as the creator, which decides later who may lock the piece or pull it
		// down.
		record.creatorId = builder.Character().id;
		record.creatorName = builder.Character().characterName;
		auto &building = dynamic_cast<T &>(*Buildings().CreateBuildingEntity(record, false));
		// Once the builder has a copy, a test may send requests for the piece at once. Other
		// guests may still have to wait for theirs.
		RunUntil([&] { return builder.Manager().Find<BuildingEntity>(building.GetObjectId()) != nullptr; });
		return building;
	}
	// Asks for it as the player's client does. Returns whether it was built; if not, the player keeps the item.
	bool AskFor(Peer &builder, const char *item, Vector3 at, const Quaternion &rotation = IdentityRotation,
				const BuildingEntity *areaOwner = nullptr)
	{
		const std::size_t before = Buildings().GetBuildingEntities().size();
		const std::int16_t slot = Give(builder, item);
		BasePlayerCharacterEntity &player = *host.Copy(builder);
		// This is counted after Give, so exactly one item is missing if the piece was built and
		// none if it was refused. Refused items stay in the bag and add up over several calls.
		const int had = CountNonEquipItems(player, IdOf(item));
		Ask(builder, [&](PlayerBuilding &b)
			{ b.RequestBuild(slot, at, rotation, areaOwner ? areaOwner->GetObjectId() : ObjectId{}); });
		Wait(1.5f);
		const bool isBuilt = Buildings().GetBuildingEntities().size() > before;
		// The difference is compared with a bool, so it has to be 1 for a built piece and 0 for a
		// refused one.
		EXPECT_EQ(had - CountNonEquipItems(player, IdOf(item)), isBuilt) << item;
		return isBuilt;
	}
	template <class F> void Ask(Peer &player, F &&request)
	{
		// The request goes out from the player's own peer. The caller has to wait before it looks
		// for an effect on the host.
		player.Do([&] { request(player.Player()->Building()); });
	}
	struct Hut
	{
		// Only the pieces that tests need again are returned. The side walls, the roof and the
		// doorway are reached through no reference.
		Ref<BuildingEntity> foundation, backWall;
		Ref<DoorEntity> door;
	};
	// Around the origin, with the door in the north. The builders take turns.
	Hut BuildHut(Peer &first, Peer &second)
	{
		// The hut has seven pieces: a foundation, three walls, a roof, a doorway and a door. The
		// door hangs on the doorway and the others on the foundation, so the fall of the
		// foundation takes all seven along. The walls stand 2 from the centre.
		BuildingEntity &foundation = Build(first, "FoundationKit", Zero);
		BuildingEntity &back = Build(second, "WallKit", {0, floorHeight, -2}, 180, &foundation);
		Build(first, "WallKit", {2, floorHeight, 0}, 90, &foundation);
		Build(second, "WallKit", {-2, floorHeight, 0}, 270, &foundation);
		Build(first, "RoofKit", {0, floorHeight, 0}, 0, &foundation);
		const BuildingEntity &doorway = Build(second, "DoorwayKit", {0, floorHeight, 2}, 0, &foundation);
		return {&foundation, &back, &Build<DoorEntity>(first, "DoorKit", {0, floorHeight, 2}, 0, &doorway)};
	}

	void Put(const StorageEntity &building, const char *item, int amount = 1)
	{
		// The items go straight into the storage, without a player, a bag or a check of distance.
		host.Do([&] { Storages().IncreaseStorageItems(StorageService::IdOf(building), NewItem(item, amount)); });
	}
	void FillOwnStorage(const Peer &player, const char *item, int stacks)
	{
		const PeerScope scope(host.App());
		// The index operator creates an empty list for a player who has none yet. Each item is
		// added to the list by itself, so that it takes an entry of its own.
		ItemList &items = Storages().storageItems[{StorageType::Player, player.Character().id}];
		while (items.Count() < stacks)
			items.Add(NewItem(item, 1));
	}
	void Take(const StorageEntity &building, const char *item, std::int16_t amount = 1)
	{
		host.Do([&] { Storages().DecreaseStorageItems(StorageService::IdOf(building), IdOf(item), amount); });
	}
	int Stored(const StorageEntity &building, const char *item)
	{
		int count = 0;
		// An item may be spread over several stacks, so the amounts are added up.
		for (const auto &stack : Storages().GetStorageEntityItems(building))
			count += stack->dataId == IdOf(item) ? stack->amount : 0;
		return count;
	}
	int Dropped(const char *item)
	{
		int count = 0;
		// Amounts are added and not drops, so seven flints count as 7 however many heaps they lie
		// in.
		for (const ItemDropEntity *drop : host->scenes.All<ItemDropEntity>())
			count += drop->dropData->dataId == IdOf(item) ? drop->dropData->amount : 0;
		return count;
	}
	void Strike(DamageableEntity &target, float damage, BasePlayerCharacterEntity *attacker = nullptr)
	{
		const PeerScope scope(host.App());
		DamageAmounts amounts;
		// Both bounds are the same, so the amount doesn't vary between strikes.
		amounts[GameInstance::Singleton()->DefaultDamageElement()] = {damage, damage};
		target.ReceiveDamage(attacker ? attacker : host.Player(), NewItem("Axe", 1).get(), amounts, nullptr, 0);
	}
	void OpenAndClose(const StorageEntity &building)
	{
		// Tests use this to make a pen or a stable look at its items again, since taking items out
		// doesn't by itself remove an animal that is shown.
		host.Do([&] { host.Player()->Storage().RequestOpenStorage(building.GetObjectId(), ""); });
		Wait(0.1f);
		host.Do([&] { host.Player()->Storage().RequestCloseStorage(); });
		Wait(0.1f);
	}
	// Lock codes are hashed on a worker, in real time.
	void FinishHashing()
	{
		// The request has to reach the host before its hashing can be seen at all.
		Wait(0.2f);
		for (const auto &peer : Peers())
			while (host.Copy(*peer) && host.Copy(*peer)->Building().IsHashing())
			{
				std::this_thread::yield();
				Run(0.001f, 0.001f);
			}
	}
	void Restart()
	{
		// Quitting comes first, so that the new start finds what a game saves when it ends.
		host.Do([&] { host->onQuit(); });
		Enter(host, GameStartType::Host);
		Wait(0.2f);
	}

private:
	static Shared<CharacterItem> NewItem(const char *item, int amount)
	{
		return CharacterItem::Create(IdOf(item), 1, static_cast<std::int16_t>(amount));
	}
	StorageService &Storages() { return host.Manager().Storages(); }
};

// What a peer shows of everything that players have built.
std::vector<std::string> BuiltThings(Peer &peer)
{
	std::vector<std::string> things;
	for (BaseGameEntity *entity : peer->scenes.All<BaseGameEntity>())
	{
		// Objects of the scene, dropped items and players are left out. What remains are the built
		// pieces and what they show, such as crops and animals.
		if (entity->GetNetworkIdentity().IsSceneObject() || entity->Get<ItemDropEntity>() ||
			entity->Get<BasePlayerCharacterEntity>())
			continue;
		std::string text = entity->Self().Name();
		if (const auto *building = entity->Get<BuildingEntity>())
			text += fmt::format(" {} at {} {} locked {}", building->Id(), building->Position().x,
								building->Position().z, building->IsLocked());
		// The w of a rotation is the cosine of half its angle, so below 0.9 means turned by more
		// than about 52 degrees. A leaf that has only begun to move doesn't count as open.
		for (const char *hinged : {"LeftLeaf", "Lid"})
			if (const SceneObject *part = entity->Self().Child(hinged); part && part->LocalRotation().w < 0.9f)
				text += " open";
		if (const SceneObject *fire = entity->Self().Child("Fire"); fire && fire->IsActive())
			text += " burning";
		things.push_back(text);
	}
	// Peers may hold the same entities in a different order, so the lists are sorted before they
	// are compared.
	std::ranges::sort(things);
	return things;
}

int CountContaining(const std::vector<std::string> &texts, const char *part)
{
	// This counts texts and not occurrences.
	return static_cast<int>(
		std::ranges::count_if(texts, [&](const auto &text) { return text.find(part) != text.npos; }));
}

}

TEST(Buildings, AllPeersSeeTheSameHomesteadAndItsFall)
{
	Homestead world({.delay = 0.15, .loss = 0.05f});
	Peer &host = world.host, &ada = world.Join("Ada"), &bo = world.Join("Bo");
	const Homestead::Hut hut = world.BuildHut(ada, bo);
	auto &chest = world.Build<StorageEntity>(bo, "ChestKit", {1.2f, floorHeight, -1.3f}, 0, hut.foundation);
	auto &fire = world.Build<CampFireEntity>(host, "Campfire", {0, 0, 3.5f});
	auto &plot = world.Build<CampFireEntity>(host, "FarmPlotKit", {8, 0, 0});
	world.Put(fire, "Wood", 9);
	world.Put(plot, "WheatSeeds");
	world.Put(world.Build<StorageEntity>(ada, "PenKit", {8, 0, 8}), "PetWhistle");
	world.Put(world.Build<StorageEntity>(ada, "StableKit", {8, 0, -8}), "HorseReins");
	world.Put(world.Build<StorageEntity>(ada, "FishTankKit", {14, 0, 0}), "Perch");
	// The interval is shortened so that the crop stands before the first wait is over.
	plot.convertItems[0].convertInterval = 0.5f;
	host.Do([&] { fire.TurnOn(), plot.TurnOn(); });
	world.Ask(bo, [&](PlayerBuilding &b) { b.RequestOpenDoor(hut.door->GetObjectId(), ""); });
	bo.Do([&] { bo.Player()->Storage().RequestOpenStorage(chest.GetObjectId(), ""); });
	world.Wait(3.0f);
	// Late joins after everything has happened, so this peer can know of it only from the state it
	// is sent, not from the events.
	world.Join("Late");
	world.Wait(2.0f);

	const std::vector<std::string> things = BuiltThings(host);
	// The 13 buildings are the seven of the hut, the chest, the fire, the plot, the pen, the
	// stable and the tank. The 4 others are the crop, the wolf, the horse and the fish that they
	// show.
	EXPECT_EQ(things.size(), 13u + 4u);
	// These are the door and the lid of the chest. Only the campfire burns visibly, although the
	// plot was turned on too.
	EXPECT_EQ(CountContaining(things, " open"), 2);
	EXPECT_EQ(CountContaining(things, " burning"), 1);
	EXPECT_THAT(things, testing::IsSupersetOf({"WheatCrop", "TameWolfEntity", "HorseMount", "TankPerch"}));
	for (const auto &peer : world.Peers())
	{
		EXPECT_EQ(BuiltThings(*peer), things) << peer->Character().characterName;
		const PeerScope scope(peer->App());
		for (BaseMonsterCharacterEntity *animal : peer->App().scenes.All<BaseMonsterCharacterEntity>())
			EXPECT_FALSE(peer->Player()->IsEnemy(*animal)) << peer->Character().characterName;
	}

	// The registry must drop all seven pieces of the hut at once, while their objects may stay in
	// the scene a little longer. That is why the scene is looked at only after a wait.
	world.Strike(*hut.foundation, 10000.0f);
	EXPECT_EQ(world.Buildings().GetBuildingEntities().size(), 13u - 7u) << "a save now holds nothing that is doomed";
	world.Wait(5.0f);
	EXPECT_EQ(BuiltThings(host).size(), things.size() - 7) << "the chest stays";
	for (const auto &peer : world.Peers())
		EXPECT_EQ(BuiltThings(*peer), BuiltThings(host)) << peer->Character().characterName;
}

TEST(Buildings, EverythingStandsAfterARestartAndAfterAPortal)
{
	Homestead world;
	Peer &host = world.host;
	const Homestead::Hut hut = world.BuildHut(host, host);
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestSetBuildingPassword(hut.door->GetObjectId(), "4711"); });
	world.FinishHashing();
	const std::string doorId = hut.door->Id();
	auto &fire = world.Build<CampFireEntity>(host, "Campfire", {0, 0, 5});
	auto &plot = world.Build<CampFireEntity>(host, "FarmPlotKit", {8, 0, 0});
	world.Put(fire, "Wood", 9);
	world.Put(plot, "PumpkinSeeds");
	world.Put(world.Build<StorageEntity>(host, "PenKit", {8, 0, 8}), "PetWhistle");
	// This chest belongs to the scene and was not built, so BuiltThings leaves it out and its
	// content is checked separately.
	world.Put(*host.Find<StorageEntity>("Chest"), "Ruby");
	// The second rule is the one for the pumpkin seeds that were put in.
	plot.convertItems[1].convertInterval = 0.5f;
	host.Do([&] { fire.TurnOn(), plot.TurnOn(); });
	world.Wait(1.0f);
	const std::vector<std::string> things = BuiltThings(host);
	// Ten buildings stand here, the seven of the hut, the fire, the plot and the pen, along with
	// one crop and one wolf.
	ASSERT_EQ(things.size(), 10u + 2u);

	world.Restart();
	// The texts hold ids, places, locks, open parts and fires, so being equal means that all of
	// these came back.
	EXPECT_EQ(BuiltThings(host), things);
	EXPECT_EQ(world.Stored(*host.Find<StorageEntity>("Chest"), "Ruby"), 1) << "the scene's own chest";

	for (const std::string map : {"Island", "Field"})
	{
		host.Do([&] { host.Manager().WarpCharacter(*host.Player(), map, {0, 1, 0}); });
		// The player may be missing while the scene changes, so both are waited for.
		ASSERT_TRUE(world.RunUntil([&] { return host.Player() && host->scenes.ActiveName() == map + "Scene"; }));
	}
	world.Wait(4.0f);
	EXPECT_EQ(BuiltThings(host), things);
	// Leaving the map removes the pieces without destroying them, so none of them may spill its
	// items.
	EXPECT_TRUE(host->scenes.All<ItemDropEntity>().empty());

	// The door is looked up by its saved id, because the restart and the portals have replaced the
	// object that the hut refers to.
	const auto &door = *world.Buildings().TryGetBuildingEntity<DoorEntity>(doorId);
	EXPECT_THAT(door.LockPassword(), testing::StartsWith("$argon2id$"));
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestOpenDoor(door.GetObjectId(), "4711"); });
	world.FinishHashing();
	EXPECT_TRUE(door.IsOpen());
}

TEST(Buildings, AWolfGetsInOnlyThroughAnOpenDoorOrAFallenWall)
{
	Homestead world;
	Peer &host = world.host;
	const Homestead::Hut hut = world.BuildHut(host, host);
	// Sends a fresh wolf from 6 away at a player who stands inside near a corner, and returns
	// whether it bit them within 7 s.
	const auto getsAtThePlayer = [&]
	{
		host.Player()->Teleport({1.3f, 0.25f, -1.3f}); // within a bite of the outside
		auto &wolf = Instantiate(*host->content.Template<BaseMonsterCharacterEntity>("WolfEntity"), {6, 0, 0});
		host.Manager().Spawn(wolf.Self());
		world.Wait(0.3f);
		wolf.SetAttackTarget(host.Player());
		const bool hasBitten = world.RunUntil([&] { return host.Player()->HpRate() < 1.0f; }, 7.0f, 0.1f);
		// Without this check a wolf that never moved would look like one that was kept out. It
		// starts at 6 from the centre and has to come within 4.
		EXPECT_LT(Length(wolf.Position()), 4.0f) << "it came for the player";
		// The wolf is removed and the player healed, so that each call starts from the same state.
		wolf.NetworkDestroy();
		host.Player()->SetCurrentHp(host.Player()->MaxHp());
		return hasBitten;
	};
	EXPECT_FALSE(getsAtThePlayer());
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestOpenDoor(hut.door->GetObjectId(), ""); });
	EXPECT_TRUE(getsAtThePlayer());
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestCloseDoor(hut.door->GetObjectId()); });
	EXPECT_FALSE(getsAtThePlayer());
	world.Strike(*hut.backWall, 10000.0f);
	EXPECT_TRUE(getsAtThePlayer());
}

TEST(Buildings, ABlowEndsAtAWall)
{
	Homestead world;
	Peer &host = world.host;
	// The player stands at the origin with the wall at 0.6 and the chest behind it at 1.4. The
	// second strike, after the wall's fall, shows that the chest was within range all along.
	BuildingEntity &wall = world.Build(host, "WallKit", {0, 0, 0.6f});
	const BuildingEntity &chest = world.Build(host, "ChestKit", {0, 0, 1.4f});
	const auto strike = [&]
	{
		host.Do([&] { host.Player()->AttackComponent().RequestAttack(false); });
		world.Wait(1.5f);
	};
	strike();
	EXPECT_LT(wall.HpRate(), 1.0f);
	EXPECT_EQ(chest.HpRate(), 1.0f);
	world.Strike(wall, 10000.0f);
	strike();
	EXPECT_LT(chest.HpRate(), 1.0f);
}

TEST(Buildings, ANightWaveHurtsOnlyThoseOfItsPlayerWhileTheyAreThere)
{
	Homestead world;
	Peer &host = world.host, &ada = world.Join("Ada");
	// The chests stand at 6 and 9 and the boar is put at 7.5, equally far from both, so distance
	// can't explain which one it attacks.
	const BuildingEntity &hosts = world.Build(host, "ChestKit", {6, 0, 0}),
						 &adas = world.Build(ada, "ChestKit", {9, 0, 0});
	host.Do(
		[&]
		{
			auto &waves = SceneObject::Make(host.App(), "Waves").GetOrAdd<WaveSpawnArea>();
			// The id given here makes this Ada's wave, which may harm her buildings only.
			waves.Spawn(host->content.Template<BaseMonsterCharacterEntity>("NightBoarEntity"), 0.0f, Zero,
						ada.Character().id);
		});
	ASSERT_TRUE(world.RunUntil([&] { return !host.App().scenes.All<BaseMonsterCharacterEntity>().empty(); }));
	auto &boar = *host.App().scenes.All<BaseMonsterCharacterEntity>().front();
	boar.Teleport({7.5f, 0, 0});
	EXPECT_TRUE(world.RunUntil([&] { return adas.HpRate() < 1.0f; }, 9.0f, 0.1f));

	ada.Do([&] { ada.Manager().Leave(); });
	world.Wait(1.0f);
	const float left = adas.HpRate();
	// The boar goes back to the middle and gets the same 9 s as before, but with Ada gone neither
	// chest may lose anything.
	boar.Teleport({7.5f, 0, 0});
	world.Wait(9.0f);
	EXPECT_EQ(adas.HpRate(), left);
	EXPECT_EQ(hosts.HpRate(), 1.0f);
}

TEST(Buildings, DamageAndBuffsWearItDownAndItIsDestroyedOnce)
{
	Homestead world;
	Peer &host = world.host;
	auto &pen = world.Build<StorageEntity>(host, "PenKit", {0, 0, 3});
	world.Put(pen, "PetWhistle");
	world.Put(pen, "Flint", 7);
	host.Do([&] { host.Player()->Storage().RequestOpenStorage(pen.GetObjectId(), ""); });
	world.Wait(0.2f);
	ASSERT_TRUE(pen.IsOpen() && pen.HoldsItems() && pen.ShownEntity());

	world.Strike(pen, 0.9f);
	// A blow of less than one point takes nothing away.
	EXPECT_EQ(pen.CurrentHp(), 3000);
	for (int i = 0; i < 2; ++i)
		pen.ApplyBuff(0, BuffType::SkillBuff, 1, nullptr);
	// Each buff leaves 80 percent: 3000 becomes 2400 and then 1920. The maximum falls with the
	// current value.
	EXPECT_EQ(pen.CurrentHp(), 1920);
	EXPECT_EQ(pen.MaxHp(), 1920);

	// The id is taken while the pen still stands, because it is needed after the pen is gone.
	const StorageId storage = StorageService::IdOf(pen);
	world.Strike(pen, 1920.0f);
	EXPECT_TRUE(world.Buildings().GetBuildingEntities().empty());
	// The pen is already doomed, so neither this request nor the direct call may drop its material
	// and contents a second time.
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestDestroyBuilding(pen.GetObjectId()); });
	host.Do([&] { pen.Destroy(); });
	world.Wait(3.2f);
	EXPECT_EQ(world.Dropped("Wood"), 3);
	EXPECT_EQ(world.Dropped("Flint"), 7);
	EXPECT_EQ(world.Dropped("PetWhistle"), 1);
	EXPECT_TRUE(BuiltThings(host).empty());
	EXPECT_TRUE(host.Player()->StorageItems().IsEmpty());
	// The list itself has to go, and not only its items, or the storage would stay behind without
	// a building.
	EXPECT_FALSE(host.Manager().Storages().storageItems.contains(storage));
}

TEST(Buildings, LocksOpenOnlyWithTheirCode)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	auto &door = world.Build<DoorEntity>(host, "DoorKit", {0, 0, 2});
	auto &chest = world.Build<StorageEntity>(host, "SharedChestKit", {2, 0, 0});
	const ObjectId id = door.GetObjectId();
	// Closes the door, sends the codes one right after the other, lets the hashing end and returns
	// whether the door opened.
	const auto opens = [&](std::initializer_list<const char *> codes)
	{
		door.SetIsOpen(false);
		for (const char *code : codes)
			world.Ask(guest, [&](PlayerBuilding &b) { b.RequestOpenDoor(id, code); });
		world.FinishHashing();
		return door.IsOpen();
	};
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestLockBuilding(id); });
	EXPECT_FALSE(opens({""})) << "locked without a code";
	door.SetLockPassword("12");
	EXPECT_TRUE(opens({"12"})) << "a plain code from an old save";

	world.Ask(host, [&](PlayerBuilding &b) { b.RequestSetBuildingPassword(id, "4711"); });
	world.FinishHashing();
	EXPECT_FALSE(opens({"12"}));
	EXPECT_FALSE(opens({door.LockPassword().c_str()})) << "the hash is no code";
	// The right code arrives while the wrong one is still being checked, and is dropped instead of
	// queued.
	EXPECT_FALSE(opens({"1", "4711"})) << "one try at a time";
	// Unlocking keeps the code, which is why it works again after the next lock without being set
	// anew.
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestUnlockBuilding(id); });
	EXPECT_TRUE(opens({""}));
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestLockBuilding(id); });
	EXPECT_TRUE(opens({"4711"}));

	std::vector<GameMessage> answers;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage answer) { answers.push_back(answer); });
	door.SetIsOpen(false);
	// FinishHashing runs after each code here, so all six are really checked. Five get the answer
	// that they are wrong, and the sixth is turned away although it is right.
	for (const char *code : {"1", "2", "3", "4", "5", "4711"})
	{
		world.Ask(guest, [&](PlayerBuilding &b) { b.RequestOpenDoor(id, code); });
		world.FinishHashing();
	}
	EXPECT_FALSE(door.IsOpen()) << "too early after five wrong codes";
	std::vector expected(5, GameMessage::WrongLockCode);
	expected.push_back(GameMessage::TooManyLockCodes);
	EXPECT_EQ(answers, expected);
	// After a minute without tries the right code is accepted again.
	world.Wait(60.0f);
	EXPECT_TRUE(opens({"4711"}));

	door.SetIsOpen(false);
	world.Ask(host, [&](PlayerBuilding &b) { b.RequestOpenDoor(id, "4711"); });
	// The door moves away right after the request, before the hash is waited for, so the reach
	// must be checked again once the result is there.
	door.SetPosition({0, 0, 12});
	world.FinishHashing();
	EXPECT_FALSE(door.IsOpen()) << "out of reach by the time that the code was checked";

	// A chest can take over the door's stored hash, and the same code then opens it.
	chest.SetLockPassword(door.LockPassword());
	chest.SetIsLocked(true);
	for (const std::string code : {"", "4711"})
	{
		world.Wait(1.0f);
		guest.Do([&] { guest.Player()->Storage().RequestOpenStorage(chest.GetObjectId(), code); });
		world.FinishHashing();
		EXPECT_EQ(chest.IsOpen(), code == "4711");
	}

	Peer &leaver = world.Join();
	auto &left = world.Build<DoorEntity>(leaver, "DoorKit", {-2, 0, 0});
	left.SetLockPassword("12");
	left.SetIsLocked(true);
	world.Ask(leaver, [&](PlayerBuilding &b) { b.RequestSetBuildingPassword(left.GetObjectId(), "4711"); });
	// The new code must still be in the making when its creator leaves, so the test waits for
	// exactly that moment.
	ASSERT_TRUE(world.RunUntil([&] { return host.Copy(leaver)->Building().IsHashing(); }));
	leaver.Do([&] { leaver.Manager().Leave(); });
	world.Wait(0.5f);
	// It is left open which code wins, but one of them has to work. A door that no code opens
	// would be lost to its owner.
	for (const char *code : {"12", "4711"})
	{
		world.Ask(guest, [&](PlayerBuilding &b) { b.RequestOpenDoor(left.GetObjectId(), code); });
		world.FinishHashing();
	}
	EXPECT_TRUE(left.IsOpen()) << "by the old code or the new one";
}

TEST(Buildings, AChestServesOnlyThoseBesideIt)
{
	Homestead world({.delay = 0.15, .loss = 0.05f});
	Peer &host = world.host, &guest = world.Join();
	const Homestead::Hut hut = world.BuildHut(host, host);
	auto &chest = world.Build<StorageEntity>(host, "SharedChestKit", {0, floorHeight, -0.6f}, 0, hut.foundation);
	world.Build(host, "WoodenFence", {0, 0, 4.5f});
	world.Put(chest, "Ruby", 9);
	// Whether it opens for the guest, whose client may say that they stand somewhere else.
	const auto opensFrom = [&](Vector3 position, std::optional<Vector3> claimed = {})
	{
		// The host moves the guest first, and the wait lets both sides agree on the place before
		// the guest claims another one.
		host.Copy(guest)->Teleport(position);
		world.Wait(0.7f);
		guest.Do(
			[&]
			{
				BasePlayerCharacterEntity &player = *guest.Player();
				// The claimed place lasts only as long as the request, after which the guest is
				// back at the true one.
				player.SetPosition(claimed.value_or(position));
				player.Storage().RequestOpenStorage(chest.GetObjectId(), "");
				player.SetPosition(position);
			});
		world.Wait(0.7f);
		return chest.IsOpen();
	};
	const auto take = [&]
	{
		guest.Do([&] { guest.Player()->Storage().RequestMoveItemFromStorage(0, 1, -1); });
		world.Wait(0.7f);
		// This is the total taken since the start and not the result of one call, so a refused try
		// returns the same number as before.
		return 9 - world.Stored(chest, "Ruby");
	};
	EXPECT_FALSE(opensFrom({0, 0, -3}));
	EXPECT_FALSE(opensFrom({0, 0, 3}));
	EXPECT_FALSE(opensFrom({2.9f, 0, -2.6f})) << "through the gap in a corner";
	EXPECT_FALSE(opensFrom({0, 0, 3}, Vector3(0.1f, 0.8f, 2.4f))) << "over the closed door, in a jump";
	hut.door->SetIsOpen(true);
	// The chest stands at z = -0.6, so 3.45 is 4.05 away and refused, while 3.35 further below is
	// 3.95 away and allowed. The reach must lie between the two.
	EXPECT_FALSE(opensFrom({0, 0, 3.45f})) << "out of reach";
	EXPECT_FALSE(opensFrom({1.6f, 0, 3})) << "around the corner";
	EXPECT_FALSE(opensFrom({0, 0, 20}, Vector3(0, 0, 3))) << "from far away";
	EXPECT_FALSE(opensFrom({0, 0, -3}, Vector3(0, floorHeight, 0))) << "through the wall";
	EXPECT_TRUE(opensFrom({0, 0, 3.35f})) << "through the open door";
	EXPECT_EQ(take(), 1);
	// The guest still has the chest open when they are moved away. The next take must fail and
	// also end the opening.
	host.Copy(guest)->Teleport({0, 0, 20});
	world.Wait(0.7f);
	EXPECT_EQ(take(), 1);
	EXPECT_FALSE(chest.IsOpen());
	hut.door->SetIsOpen(false);
	for (const Vector3 position : {Vector3(0, 0.3f, 1), Vector3(1.5f, 0.3f, -1.5f), Vector3(-1.5f, 0.3f, 1.5f)})
	{
		EXPECT_TRUE(opensFrom(position)) << "inside";
		// The chest is closed after each place, so that the next success can come only from a new
		// request.
		host.Do([&] { host.Copy(guest)->Storage().CloseStorage(); });
	}

	auto &fire = world.Build<CampFireEntity>(host, "Campfire", {0, 0, 5.5f});
	host.Copy(guest)->Teleport({0, 0, 3.7f});
	world.Wait(0.7f);
	guest.Do([&] { guest.Player()->Storage().RequestOpenStorage(fire.GetObjectId(), ""); });
	world.Wait(0.7f);
	EXPECT_TRUE(fire.IsOpen()) << "over a fence";

	// Somebody who runs past it asks where it comes into reach, or leaves it.
	for (const float askAt : {-1.9f, 1.9f})
	{
		host.Do([&] { host.Copy(guest)->Storage().CloseStorage(); });
		host.Copy(guest)->Teleport({-8, 0, 9});
		world.Wait(0.7f);
		// A step of 0.1 in 0.02 s is a run at 5 m/s. The guest passes the fire at 3.5, so at x =
		// 1.9 they are 3.98 away, just within reach. In the 0.15 s that the request travels they
		// run another 0.75 and are out of it, yet it has to count.
		for (float x = -8; x < 8; x += 0.1f)
		{
			guest.Do(
				[&]
				{
					guest.Player()->Self().SetPosition({x, 0, 9});
					// The condition holds in a single step, the one in which x passes askAt, so
					// one request is sent per run.
					if (x <= askAt && x + 0.1f > askAt)
						guest.Player()->Storage().RequestOpenStorage(fire.GetObjectId(), "");
				});
			world.Run(0.02f, 0.02f);
		}
		EXPECT_TRUE(fire.IsOpen()) << askAt;
	}
}

TEST(Buildings, NobodyWalksThroughAWall)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	const Homestead::Hut hut = world.BuildHut(host, host);
	world.Wait(5.0f);
	// Whether the guest, who says so, is there for the host.
	const auto gets = [&](Vector3 from, std::initializer_list<Vector3> steps)
	{
		host.Copy(guest)->Teleport(from);
		world.Wait(0.5f);
		// The guest's own peer sets each position, as a client does that moves by itself, and the
		// host must judge it. The list of steps must not be empty, as its last entry is what is
		// compared.
		for (const Vector3 step : steps)
		{
			guest.Do([&] { guest.Player()->Self().SetPosition(step); });
			world.Run(0.06f, 0.02f);
		}
		return Distance(host.Copy(guest)->Movement()->LatestPosition(), *(steps.end() - 1)) < 0.5f;
	};
	constexpr float y = 0.25f;
	// The first point is just above the floor in the middle of the hut, the second above its roof.
	const Vector3 inside(0, y, 0), roof(0, 4.2f, 0);
	EXPECT_FALSE(gets({0, 0, -3}, {inside})) << "through a wall";
	EXPECT_FALSE(gets({0, 0, 3}, {inside})) << "through the closed door";
	EXPECT_FALSE(gets({3, 0, 3}, {{1.5f, y, 1.5f}})) << "through the gap in a corner";
	EXPECT_FALSE(host.Do(
		[] {
			return IsWayFree({1.1f, 0, 2.7f}, {0.5f, y, 1});
		}))
		<< "through the slit beside the door";
	EXPECT_FALSE(gets(roof, {inside})) << "through the roof";
	EXPECT_FALSE(gets(roof, {{0, 2.7f, 0}})) << "into the roof, from where they would see what is below";
	// No step of this path crosses a wall, since it goes down beside the hut, along under it and
	// up through the floor.
	EXPECT_FALSE(gets({0, 0, -3}, {{0, -3, -3}, {0, -3, 0}, inside})) << "through the floor";
	// The steps are so small that none leads from one side of the wall to the other, so it isn't
	// enough to check each by its length.
	EXPECT_FALSE(gets({0, 0, -2.6f}, {{0, 0, -2.4f}, {0, 0, -2.2f}, {0, 0, -2}, {0, y, -1.8f}, {0, y, -1}, inside}))
		<< "little by little";
	EXPECT_FALSE(gets(inside, {{0, 0, -3}})) << "out again";
	EXPECT_TRUE(gets(inside, {{1, y, 1}}));
	EXPECT_TRUE(gets(roof, {{0, 0, 4}})) << "a fall from the roof";
	EXPECT_TRUE(gets({0, 0, -4}, {{3.5f, 0, 0}})) << "around a corner";
	hut.door->SetIsOpen(true);
	world.Wait(1.0f);
	EXPECT_TRUE(gets(inside, {{0, 0, -3}})) << "around the hut, after a stall of the line";
	EXPECT_TRUE(gets({2, 0, 4}, {{1, y, -1}})) << "through the open door";
	// The door closes while the guest is inside, and the step out has to be allowed nevertheless,
	// or they would be held back by a door that was open for them.
	hut.door->SetIsOpen(false);
	EXPECT_TRUE(gets(inside, {{0, 0, 3}})) << "it closes on them";
	host.Copy(guest)->Teleport({0, 0, 2});
	world.Wait(5.0f);
	EXPECT_TRUE(gets({0, 0, 2.3f}, {{0, 0, 2.5f}, {0, 0, 3}})) << "they stood in the door";
	EXPECT_TRUE(host.Do(
		[] {
			return IsWayFree({0.54f, 1.21f, 2.12f}, {0.54f, 1.19f, 2.23f});
		}))
		<< "with the head in its frame";

	// The hut is extended to the south: the new floor at z = -4 meets the old one where the back
	// wall stood, and gets walls on its three other sides.
	world.Strike(*hut.backWall, 10000.0f);
	const BuildingEntity &annex = world.Build(host, "FoundationKit", {0, 0, -4});
	world.Build(host, "WallKit", {2, floorHeight, -4}, 90, &annex);
	world.Build(host, "WallKit", {0, floorHeight, -6}, 180, &annex);
	world.Build(host, "WallKit", {-2, floorHeight, -4}, 270, &annex);
	world.Wait(5.0f);
	EXPECT_TRUE(gets(inside, {{1, y, -4}}));
	// At x = 2 the wall of the hut ends at z = -2 and that of the annex begins there. The guest
	// tries to pass exactly at this joint.
	EXPECT_FALSE(gets({3, 0, -2}, {{1, y, -2}})) << "through the gap between two walls in a row";
}

TEST(Buildings, AClosedDoorLetsNoDaylightIn)
{
	// This test makes a bare peer and no Homestead, so the classes have to be registered here.
	RegisterAllClasses();
	TestPeer peer(TestPeer::GameContent({{"DrawnDoor.json", R"({"children": {
		"Frame": {"ShapeMeshSource": "Doorway", "MeshCollider": {}},
		"Leaves": {"position": [0, 0, 0.2], "ShapeMeshSource": "DoubleDoor", "MeshCollider": {}}}})"}}));
	peer.Make("DrawnDoor");
	// From three places the rays go through a grid of 1 cm over the doorway, 191 by 226 points
	// just in front of the leaves. Each ray must hit the frame or a leaf, so a single miss means a
	// slit.
	for (const Vector3 eye : {Vector3(0.0f, 1.6f, -2.0f), Vector3(-1.4f, 1.6f, -1.2f), Vector3(1.4f, 0.3f, -1.2f)})
		for (int x = -95; x <= 95; ++x)
			for (int y = 0; y <= 225; ++y)
			{
				const Vector3 at(static_cast<float>(x) * 0.01f, static_cast<float>(y) * 0.01f, 0.16f);
				ASSERT_TRUE(peer->Get<PhysicsWorld>().Raycast(eye, at - eye, 5.0f)) << at.x << " " << at.y;
			}
}

TEST(Buildings, WhatStoodOnAFoundationLandsOnTheGround)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	// It is placed 0.1 above the ground, so that a piece that keeps its height can be told from
	// one that lands.
	BuildingEntity &foundation = world.Build(guest, "FoundationKit", {8, 0.1f, 0});
	const BuildingEntity &chest = world.Build(guest, "ChestKit", {8, 0.1f + floorHeight, 1}, 0, &foundation),
						 &annex = world.Build(guest, "FoundationKit", {12, 0.1f, 0}, 0, &foundation);
	world.Wait(0.5f);
	host.Do([&] { foundation.Destroy(); });
	world.Wait(0.5f);
	// The chest falls from 0.31 to the ground, and the guest's copy must follow. The annex has the
	// destroyed foundation as its parent too but rests on its own base, so it stays at 0.1.
	EXPECT_NEAR(chest.Position().y, 0.0f, 0.01f);
	EXPECT_NEAR(guest.Manager().Find<BuildingEntity>(chest.GetObjectId())->Position().y, 0.0f, 0.01f);
	EXPECT_NEAR(annex.Position().y, 0.1f, 0.01f);
}

TEST(Buildings, WhoeverEntersAmongOthersWallsAppearsOutside)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	const Vector3 center(8, 0.2f, 0);
	enum class Door
	{
		None,
		Unlocked,
		Locked,
	};
	// Builds a foundation at the centre, as many walls as asked for and maybe a door in the west.
	// Destroying the returned foundation clears the whole enclosure away.
	const auto enclose = [&](Peer &builder, int walls, Door door)
	{
		BuildingEntity &foundation = world.Build(builder, "FoundationKit", {8, 0, 0});
		const auto build = [&](const char *item, const char *slot, const BuildingEntity &parent) -> BuildingEntity &
		{
			const SceneObject &area = *foundation.Self().Child(slot);
			return world.Build(builder, item, area.Position(), ToEuler(area.Rotation()).y, &parent);
		};
		// The west wall comes last in the list, so three walls leave its slot free for the
		// doorway.
		for (const char *slot : {"NorthWall", "EastWall", "SouthWall", "WestWall"})
			if (walls-- > 0)
				build("WallKit", slot, foundation);
		if (door != Door::None)
		{
			// The door uses the place of the wall slot again, but its parent is the doorway.
			BuildingEntity &leaf = build("DoorKit", "WestWall", build("DoorwayKit", "WestWall", foundation));
			host.Do([&] { leaf.SetIsLocked(door == Door::Locked); });
		}
		return &foundation;
	};
	const struct
	{
		const char *what;
		Peer &builder;
		int walls;
		bool isMoved;
		Door door = Door::None;
	} cases[] = {
		{"own walls", guest, 4, false},
		{"a way out", host, 3, false},
		{"an unlocked door", host, 3, false, Door::Unlocked},
		{"a locked door", host, 3, true, Door::Locked},
		{"others' walls", host, 4, true},
	};
	for (const auto &c : cases)
	{
		BuildingEntity *foundation = enclose(c.builder, c.walls, c.door);
		guest.Do([&] { guest.Manager().Leave(); });
		world.Wait(1.0f);
		// The guest enters with a stored place in the middle of the enclosure. Only if all sides
		// are closed by others, a locked door included, may they appear elsewhere, and even then
		// within 5 of it.
		guest.Character().currentPosition = center;
		world.Enter(guest);
		const auto expectPlace = [&](const char *how)
		{
			const float distance = Distance(host.Copy(guest)->Position(), center);
			EXPECT_EQ(distance > 1.0f, c.isMoved) << c.what << ", " << how;
			EXPECT_LT(distance, 5.0f) << c.what << ", " << how;
		};
		expectPlace("on entering");
		host.Copy(guest)->SetRespawnPosition(center);
		// The copy is first moved more than 9 from the centre, so a respawn that did nothing would
		// fail the limit of 5.
		host.Copy(guest)->Teleport({0, 0, -5});
		host.Do([&] { host.Manager().RespawnCharacter(*host.Copy(guest)); });
		expectPlace("after death");
		host.Do([&] { foundation->Destroy(); });
		world.Wait(4.0f);
	}
}

TEST(Buildings, WhoeverEntersBelowTheLandAppearsOnIt)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	const struct
	{
		// The third place lies beyond the edge of the land at 24, so the guest is expected 0.5
		// inside it at the same height as the others.
		Vector3 stored, found;
	} cases[] = {{{8, -0.7f, 3}, {8, 0, 3}},
				 {{8, -15, 3}, {8, 0, 3}},
				 {{60, -3, 0}, {23.5f, 0, 0}},
				 {{-8, -3.8f, 3}, {-8, 0, 3}}}; // in their own house, now buried
	world.Build(guest, "FoundationKit", {-8, -4, 3});
	for (const auto &c : cases)
	{
		guest.Do([&] { guest.Manager().Leave(); });
		world.Wait(1.0f);
		guest.Character().currentPosition = c.stored;
		world.Enter(guest);
		EXPECT_LT(Distance(host.Copy(guest)->Position(), c.found), 0.5f) << c.stored.x << " " << c.stored.y;
	}
}

TEST(Buildings, TheServerRepeatsTheGhostsCheck)
{
	Homestead world({.delay = 0.15, .loss = 0.05f});
	Peer &host = world.host, &ada = world.Join("Ada");
	// A hut, piece by piece, as its ghost snaps.
	ASSERT_TRUE(world.AskFor(ada, "FoundationKit", {8, 0, 0}));
	// New buildings are added at the end of the list, so the last one is the piece just built.
	BuildingEntity &foundation = *world.Buildings().GetBuildingEntities().back();
	const auto askAt = [&](const char *item, const char *slot, BuildingEntity &owner)
	{
		// The place and the rotation of the slot are what a snapped ghost would send, with the
		// slot's owner named as the area.
		const SceneObject &area = *owner.Self().Child(slot);
		return world.AskFor(ada, item, area.Position(), area.Rotation(), &owner);
	};
	EXPECT_TRUE(askAt("WallKit", "NorthWall", foundation));
	EXPECT_TRUE(askAt("WallKit", "EastWall", foundation));
	EXPECT_TRUE(askAt("WallKit", "SouthWall", foundation));
	EXPECT_TRUE(askAt("RoofKit", "RoofSlot", foundation));
	EXPECT_TRUE(askAt("FoundationKit", "SouthNeighbour", foundation));
	ASSERT_TRUE(askAt("DoorwayKit", "WestWall", foundation));
	BuildingEntity &doorway = *world.Buildings().GetBuildingEntities().back();
	EXPECT_TRUE(askAt("DoorKit", "DoorSlot", doorway));
	EXPECT_TRUE(world.AskFor(ada, "ChestKit", {9, 0.21f, 1}, IdentityRotation, &foundation));
	EXPECT_TRUE(world.AskFor(ada, "Campfire", {-5, 0, 3}, FromEuler({0, 30, 0})));

	// The host's player becomes the person on whom one of the fences below would stand.
	host.Player()->Teleport({-5, 0, -5});
	world.Wait(0.2f);
	// Each case has one thing wrong, which its name tells, and has to be refused although the
	// client sent it. AskFor also checks that the item is kept.
	const struct
	{
		const char *what, *item;
		Vector3 position;
		Quaternion rotation = IdentityRotation;
		const BuildingEntity *areaOwner = nullptr;
	} cases[] = {
		{"out of reach", "WoodenFence", {0, 0, 15}},
		{"beside the field", "WoodenFence", {-12, 0, -12}},
		{"in the air", "WoodenFence", {-6, 3, 3}},
		{"tilted", "WoodenFence", {-6, 0, 0}, FromEuler({40, 0, 0})},
		{"in another building", "WoodenFence", {-5, 0, 3}},
		{"on a person", "WoodenFence", {-5, 0, -5}},
		{"a wall without its slot", "WallKit", {-6, 0, 0}},
		{"a wall beside its slot", "WallKit", {8, 0.21f, -5}, IdentityRotation, &foundation},
		{"another's floor", "ChestKit", {-6, 0, 0}, IdentityRotation, &foundation},
		{"on a floor, but said to be on the ground", "ChestKit", {7, 0.21f, -1}},
		{"where players arrive", "WoodenFence", {0, 0, 2}},
	};
	for (const auto &c : cases)
		EXPECT_FALSE(world.AskFor(ada, c.item, c.position, c.rotation, c.areaOwner)) << c.what;

	std::vector<GameMessage> notices;
	ada.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage message) { notices.push_back(message); });
	// Ten pieces stand by now: two foundations, three walls, the roof, the doorway, the door, the
	// chest and the campfire. A limit of 10 therefore refuses the fence and one of 11 lets it
	// through.
	host.Do([] { GameInstance::Singleton()->maxBuildings = 10; });
	EXPECT_FALSE(world.AskFor(ada, "WoodenFence", {-6, 0, 0}));
	EXPECT_THAT(notices, testing::ElementsAre(GameMessage::TooManyBuildings));
	host.Do([] { GameInstance::Singleton()->maxBuildings = 11; });
	EXPECT_TRUE(world.AskFor(ada, "WoodenFence", {-6, 0, 0}));

	// With 0 the number of pieces isn't limited, so from here on only the ground counts.
	host.Do([] { GameInstance::Singleton()->maxBuildings = 0; });
	world.Buildings().maxGround = 95; // two foundations, the campfire and the fence take 89
	EXPECT_FALSE(world.AskFor(ada, "WoodenFence", {-6, 0, 2}));
	EXPECT_FALSE(askAt("FoundationKit", "NorthNeighbour", foundation));
	// A piece on a floor still fits where the fence was refused, because the foundation has
	// already paid for that ground.
	EXPECT_TRUE(world.AskFor(ada, "ChestKit", {7, 0.21f, 1}, IdentityRotation, &foundation));
	// With 89 in use, a third foundation was too much for 95 but fits into 125, so it takes more
	// than 6 and at most 36.
	world.Buildings().maxGround = 125;
	EXPECT_TRUE(askAt("FoundationKit", "NorthNeighbour", foundation));
}

TEST(Buildings, WhoOwnsWhatAPieceStandsOnMayPullItDown)
{
	Homestead world;
	Peer &ada = world.Join("Ada"), &bo = world.Join("Bo");
	const auto &floor = world.Build(ada, "FoundationKit", {0, 0, 0});
	const auto &doorway = world.Build(ada, "DoorwayKit", {0, floorHeight, 2}, 0, &floor);
	// Bo builds all four pieces. The third has Ada's floor as its parent as well but stands beside
	// it, so a parent alone gives her no right to pull it down.
	const struct
	{
		const char *what;
		BuildingEntity &piece;
		bool isHers;
	} cases[] = {
		{"in her doorway", world.Build(bo, "DoorKit", {0, floorHeight, 2}, 0, &doorway), true},
		{"on her floor", world.Build(bo, "WallKit", {2, floorHeight, 0}, 90, &floor), true},
		{"beside her floor", world.Build(bo, "FoundationKit", {-4, 0, 0}, 0, &floor), false},
		{"on the ground", world.Build(bo, "WoodenFence", {0, 0, 3.5f}), false},
	};
	world.Wait(0.3f);
	for (const auto &c : cases)
	{
		const ObjectId id = c.piece.GetObjectId();
		// What her client offers and what the server then does are checked against the same value,
		// so the two can't drift apart.
		const bool isOffered =
			ada.Do([&] { return ada.Manager().Find<BuildingEntity>(id)->CanBePulledDownBy(*ada.Player()); });
		EXPECT_EQ(isOffered, c.isHers) << c.what;
		world.Ask(ada, [&](PlayerBuilding &b) { b.RequestDestroyBuilding(id); });
		world.Wait(0.2f);
		EXPECT_EQ(c.piece.IsDead(), c.isHers) << c.what;
	}
}

TEST(Buildings, ARiderGetsOffOnTheirSideOfTheWall)
{
	Homestead world;
	Peer &host = world.host;
	// Two walls form a lane with the rider in the middle, 0.9 from each. The chest outside tempts
	// the search for a free place to the far side of a wall.
	world.Build(host, "WallKit", {-0.9f, 0, 8}, 90);
	world.Build(host, "WallKit", {0.9f, 0, 8}, 90);
	world.Build(host, "ChestKit", {-1.5f, 0, 8}, 90);
	// The second height is that of a horse in the air, from where the way out must not lead over a
	// wall.
	for (const float height : {0.0f, 1.6f})
	{
		host.Player()->Teleport({0, 0, 8});
		world.Wait(0.2f);
		host.Do([&] { host.Player()->Mount(host->content.Template<VehicleEntity>("HorseMount")); });
		world.Wait(0.2f);
		host.Player()->MovementTransform().SetPosition({0, height, 8});
		const Vector3 exit = host.Do([&] { return host.Player()->ExitVehicle(); });
		EXPECT_LT(std::abs(exit.x), 0.5f) << height;
		world.Wait(0.5f);
		EXPECT_LT(std::abs(host.Player()->Position().x), 0.9f) << height;
	}

	world.BuildHut(host, host);
	world.Wait(0.2f);
	host.Do([&] { host.Player()->Mount(host->content.Template<VehicleEntity>("HorseMount")); });
	world.Wait(0.2f);
	// The horse stands outside, close to the corner at (-2, -2), which is 2.83 from the origin. A
	// way out of more than 3 therefore doesn't end in the corner.
	host.Player()->MovementTransform().SetPositionAndRotation({-2.77f, 0, -2.8f}, FromEuler({0, 135, 0}));
	EXPECT_GT(Length(host.Do([&] { return host.Player()->ExitVehicle(); })), 3.0f)
		<< "not into the corner of two walls";
}

TEST(Buildings, ANewCharacterOfTheSameStrangerGetsNoNewAllowance)
{
	Homestead world;
	Peer &host = world.host, &stranger = world.Join("Ada"), &sibling = world.Join("Bo");
	host.Do([] { GameInstance::Singleton()->maxBuildings = 1; });
	EXPECT_TRUE(world.AskFor(stranger, "WoodenFence", {-6, 0, 0}));
	EXPECT_FALSE(world.AskFor(stranger, "WoodenFence", {-6, 0, 2}));
	// Builds a shared chest beside the player and returns whether a ruby from their bag gets into
	// it. The host builds it through the registry, so the limit of one building doesn't matter
	// here.
	const auto stores = [&](Peer &player)
	{
		const auto &chest = world.Build<StorageEntity>(host, "SharedChestKit", host.Copy(player)->Position() + Right);
		const std::int16_t slot = world.Give(player, "Ruby");
		player.Do([&] { player.Player()->Storage().RequestOpenStorage(chest.GetObjectId(), ""); });
		world.Wait(0.2f);
		player.Do([&] { player.Player()->Storage().RequestMoveItemToStorage(slot, 1, -1); });
		world.Wait(0.2f);
		return world.Stored(chest, "Ruby") == 1;
	};
	// The stranger's own storage is filled so far that they may store nothing more, not even in
	// somebody else's chest.
	world.FillOwnStorage(stranger, "Axe", 2000);
	std::vector<GameMessage> messages;
	stranger.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage code) { messages.push_back(code); });
	EXPECT_FALSE(stores(stranger));
	EXPECT_EQ(messages, std::vector{GameMessage::StorageReachedLimit});

	stranger.Do([&] { stranger.Manager().Leave(); });
	world.Wait(0.5f);
	// Cy joins while Ada is away and is counted as the same stranger, so Ada's fence and axes
	// still use up the allowance. Bo, who has been playing all the time, and Di, who comes while
	// nobody is away, have allowances of their own.
	Peer &returned = world.Join("Cy");
	EXPECT_FALSE(world.AskFor(returned, "WoodenFence", {-6, 0, 2}));
	EXPECT_FALSE(stores(returned));
	EXPECT_TRUE(stores(sibling));
	EXPECT_TRUE(world.AskFor(sibling, "WoodenFence", {-6, 0, 2})) << "who plays beside them";
	EXPECT_TRUE(world.AskFor(world.Join("Di"), "WoodenFence", {-6, 0, 4})) << "who comes while all others play";
}

TEST(Buildings, AModifiedClientGainsNothing)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	// This is the host's copy of the guest, whose bag and life the server goes by.
	BasePlayerCharacterEntity &cheat = *host.Copy(guest);
	struct Set
	{
		// Only ids are kept, since the requests need no more and the pieces of one set are
		// destroyed before they are used.
		ObjectId door, fire, workbench;
	};
	const auto buildSet = [&](float x)
	{
		auto &fire = world.Build<CampFireEntity>(guest, "Campfire", {x, 0, 2});
		world.Put(fire, "Wood", 50);
		return Set{world.Build(guest, "DoorKit", {x, 0, -2}).GetObjectId(), fire.GetObjectId(),
				   world.Build(guest, "WorkbenchKit", {x + 2, 0, 0}).GetObjectId()};
	};
	// One set is within reach, one is 12 away, and the third is close by but destroyed below, so
	// each can be refused for one reason only.
	const Set near = buildSet(0.0f), far = buildSet(12.0f), fallen = buildSet(-0.5f);
	const ObjectId others = world.Build(host, "DoorKit", {-3, 0, 0}).GetObjectId();
	const std::int16_t wood = world.Give(guest, "Wood", 20), fence = world.Give(guest, "WoodenFence");
	for (const ObjectId id : {fallen.door, fallen.fire, fallen.workbench})
		world.Strike(*host.Manager().Find<BuildingEntity>(id), 10000.0f);

	// Past the client's own checks.
	const auto send = [&](auto function, auto... arguments) {
		guest.Do([&]
				 { guest.Player()->GetNetworkIdentity().Call(guest.Player()->Building(), function, arguments...); });
	};
	const auto sendBuild = [&](int slot, Vector3 position = {0, 0, 6}, Quaternion rotation = IdentityRotation)
	{ send(&PlayerBuilding::NetFuncBuild, static_cast<std::int16_t>(slot), position, rotation, ObjectId{}); };
	const auto sendCreatorRequests = [&](ObjectId id)
	{
		send(&PlayerBuilding::NetFuncLockBuilding, id);
		send(&PlayerBuilding::NetFuncSetBuildingPassword, id, std::string("1"));
		send(&PlayerBuilding::NetFuncDestroyBuilding, id);
	};
	const auto sendAll = [&](const Set &set)
	{
		send(&PlayerBuilding::NetFuncOpenDoor, set.door, std::string());
		send(&PlayerBuilding::NetFuncTurnOnCampFire, set.fire);
		send(&PlayerBuilding::NetFuncCraftItemByWorkbench, set.workbench, IdOf("WallKit"));
		sendCreatorRequests(set.door);
	};
	// Puts everything that the requests could change on the host into text: the buildings with
	// their locks, data and doors, the guest's bag and the wood on the ground. Two equal lists
	// mean that an attempt had no effect.
	const auto state = [&]
	{
		std::vector<std::string> all;
		for (const BuildingEntity *building : world.Buildings().GetBuildingEntities())
		{
			const auto *door = building->Get<DoorEntity>();
			all.push_back(fmt::format("{} {} {} {}", building->Id(), building->IsLocked(), building->ExtraData(),
									  door && door->IsOpen()));
		}
		for (const auto &item : cheat.NonEquipItems())
			all.push_back(fmt::format("{} x {}", item->amount, item->dataId));
		all.push_back(fmt::format("{} dropped", world.Dropped("Wood")));
		return all;
	};
	const auto before = state();
	const std::pair<const char *, std::function<void()>> cases[] = {
		{"just destroyed", [&] { sendAll(fallen); }},
		{"far away", [&] { sendAll(far); }},
		{"no such object",
		 [&] {
			 // The three ids are an empty one, one that no object has, and one of an object that
			 // is neither a building nor a workbench.
			 sendAll({ObjectId{}, ObjectId{99999}, cheat.GetObjectId()});
		 }},
		{"another's door", [&] { sendCreatorRequests(others); }},
		{"no lock", [&] { send(&PlayerBuilding::NetFuncLockBuilding, near.workbench); }},
		{"no recipe", [&] { send(&PlayerBuilding::NetFuncCraftItemByWorkbench, near.workbench, IdOf("Sword")); }},
		{"no iron", [&] { send(&PlayerBuilding::NetFuncCraftItemByWorkbench, near.workbench, IdOf("FishTankKit")); }},
		{"no building item", [&] { sendBuild(-1), sendBuild(32767), sendBuild(wood); }},
		{"no transform", [&] { sendBuild(fence, Vector3(1e30f)), sendBuild(fence, Zero, Quaternion(0, 0, 0, 0)); }},
		{"trading",
		 [&]
		 {
			 // Both players have to be in the trade before the requests are sent. It is cancelled
			 // at the end so that the next case starts without it.
			 guest.Do([&] { guest.Player()->Dealing().RequestSendDealingRequest(host.Player()->GetObjectId()); });
			 world.Wait(0.2f);
			 host.Do([&] { host.Player()->Dealing().RequestAcceptDealingRequest(); });
			 sendAll(near), sendBuild(fence);
			 world.Wait(0.2f);
			 host.Do([&] { host.Player()->Dealing().RequestCancelDealing(); });
		 }},
		{"dead",
		 [&]
		 {
			 // This case stays last, because the guest gets their life back only after the loop.
			 cheat.SetCurrentHp(0);
			 sendAll(near), sendBuild(fence);
		 }},
	};
	host.Do([&] { DecreaseItems(cheat, IdOf("IronBar"), CountNonEquipItems(cheat, IdOf("IronBar")), false); });
	for (const auto &[what, attempt] : cases)
	{
		attempt();
		world.Wait(0.2f);
		EXPECT_EQ(state(), before) << what;
	}

	cheat.SetCurrentHp(10);
	const std::size_t count = world.Buildings().GetBuildingEntities().size();
	// Both requests name the same slot. The first uses up the only fence, so the second must find
	// nothing to build with.
	sendBuild(fence), sendBuild(fence);
	world.Wait(0.2f);
	ASSERT_EQ(world.Buildings().GetBuildingEntities().size(), count + 1) << "one item, asked for twice";
	EXPECT_EQ(world.Buildings().GetBuildingEntities().back()->ParentId(), "");
	// These are the requests that failed above. That they succeed now shows that they do arrive
	// and were refused for the reason given in each case.
	sendAll(near);
	world.Wait(0.2f);
	EXPECT_EQ(CountNonEquipItems(cheat, IdOf("WallKit")), 1) << "the same requests work for an honest player";
	EXPECT_TRUE(host.Manager().Find<CampFireEntity>(near.fire)->IsTurnOn());
	EXPECT_TRUE(host.Manager().Find<DoorEntity>(near.door)->IsDead());
}

TEST(Buildings, FoundationsSnapOnlyWithinTheField)
{
	Homestead world;
	// Neighbours lie 4 apart, so the one in the east would be centred at 18 and is too far out.
	// The one in the north keeps the x of 14 and fits.
	const BuildingEntity &atTheEdge = world.Build(world.host, "FoundationKit", {14, 0, 0});
	world.Wait(0.1f);
	// The ghost is only the preview on the client, so this checks what it offers, without any
	// request.
	BuildingEntity &ghost = Instantiate(*world.host->content.Template<BuildingEntity>("FoundationBuilding"));
	ghost.SetupAsBuildMode();
	const auto fits = [&](const char *slot)
	{ return ghost.FitsArea(*atTheEdge.Self().Child(slot)->Get<BuildingArea>()); };
	EXPECT_TRUE(fits("WestNeighbour"));
	EXPECT_TRUE(fits("NorthNeighbour"));
	EXPECT_FALSE(fits("EastNeighbour"));
}

TEST(Buildings, AChestLeftOpenAtAPortalClosesAndOpensAgain)
{
	Homestead world;
	Peer &host = world.host, &ada = world.Join("Ada");
	const std::string id = world.Build<StorageEntity>(host, "SharedChestKit", {0, 0, 2}).Id();
	// The chest is looked up on each use, because a change of the map replaces the object while
	// the id stays.
	const auto chest = [&] { return world.Buildings().TryGetBuildingEntity<StorageEntity>(id); };
	const auto open = [&](Peer &player)
	{
		player.Do([&] { player.Player()->Storage().RequestOpenStorage(chest()->GetObjectId(), ""); });
		world.Wait(0.3f);
	};
	// Both have it open when the host leaves the map. On return it must not still count as open
	// for somebody, and it must open as usual.
	open(host), open(ada);
	for (const std::string map : {"Island", "Field"})
	{
		host.Do([&] { host.Manager().WarpCharacter(*host.Player(), map, {0, 1, 0}); });
		ASSERT_TRUE(world.RunUntil([&] { return host.Player() && host->scenes.ActiveName() == map + "Scene"; }));
		world.Wait(1.0f);
	}
	EXPECT_FALSE(chest()->IsOpen());
	open(host);
	EXPECT_TRUE(chest()->IsOpen());
}

TEST(Buildings, ARiderIsSetDownWhenTheStableLosesItsHorse)
{
	Homestead world;
	Peer &host = world.host, &ada = world.Join("Ada");
	auto &stable = world.Build<StorageEntity>(host, "StableKit", {3, 0, 0});
	world.Put(stable, "HorseReins");
	world.Wait(0.5f);
	ada.Do([&] { ada.Player()->RequestEnterVehicle(stable.ShownEntity()->GetObjectId()); });
	world.Wait(0.3f);
	ASSERT_TRUE(ada.Player()->PassengingVehicleEntity());
	EXPECT_EQ(host.Copy(ada)->MountDataId(), 0) << "the horse is saved with its stable only";
	EXPECT_EQ(ada.Do([&] { return ada.Player()->MountDataId(); }), 0) << "a guest saves their own copy";
	// The key stays held, so Ada rides away from the stable during the whole wait.
	ada.Do([&] { ada.Player()->KeyMovement(-Forward, MovementState::Forward); });
	world.Wait(1.5f);
	// Taking the reins isn't enough. Only when somebody opens the stable does it notice that the
	// horse has to go.
	world.Take(stable, "HorseReins");
	world.OpenAndClose(stable);
	world.Wait(0.5f);
	EXPECT_FALSE(ada.Player()->PassengingVehicleEntity());
	const float before = world.host.Copy(ada)->Position().z;
	// She is set down where the horse had carried her and not back at the stable.
	EXPECT_LT(before, -5.0f);
	ada.Do([&] { ada.Player()->KeyMovement(Forward, MovementState::Forward); });
	world.Wait(1.0f);
	// She must be able to walk again, which shows that no side still takes her for a rider.
	EXPECT_GT(world.host.Copy(ada)->Position().z, before + 2.0f);
}

TEST(CampFireEntity, ConvertsWhileItHasFuel)
{
	// Wood burns for 20 s; two ores give a bar in 10 s. A stack holds 50.
	const struct
	{
		const char *what;
		int wood, ore;
		// This replaces the amount of wood that each burning step of the fire takes.
		std::int16_t woodPerStep;
		float seconds;
		int woodLeft, bars;
		bool burns;
	} cases[] = {
		{"no fuel", 0, 6, 1, 11, 0, 0, false},
		{"too little fuel", 1, 6, 2, 11, 1, 0, false},
		{"one bar after another", 5, 7, 1, 45, 3, 3, true},
		{"two stacks melt twice as fast", 5, 100, 1, 16, 5, 3, true},
		{"a short stack doesn't stop a long one", 51, 0, 2, 21, 49, 0, true},
		{"goes out with its last log", 1, 3, 1, 45, 0, 1, false},
	};
	Homestead world;
	// Take "one bar after another": in 45 s two logs burn up, at 20 and 40 s, which leaves 3 of 5.
	// The seven ores are enough for three bars, and one ore remains. In the case of the short
	// stack, 51 logs lie as 50 and 1, and the step of two is taken from the longer one, which
	// leaves 49.
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto &fire = world.Build<CampFireEntity>(world.host, "Campfire", {0, 0, 3});
		fire.convertItems[0].item.amount = c.woodPerStep;
		world.Put(fire, "Wood", c.wood);
		world.Put(fire, "IronOre", c.ore);
		world.Ask(world.host, [&](PlayerBuilding &b) { b.RequestTurnOnCampFire(fire.GetObjectId()); });
		world.Run(c.seconds, 0.25f);
		EXPECT_EQ(world.Stored(fire, "Wood"), c.woodLeft);
		EXPECT_EQ(world.Stored(fire, "IronBar"), c.bars);
		EXPECT_EQ(world.Stored(fire, "IronOre"), c.ore - 2 * c.bars);
		EXPECT_EQ(fire.IsTurnOn(), c.burns);
	}

	// The last fire went out for lack of fuel, and nobody put it out. New wood therefore lights it
	// again, while after a request to turn it off the same wood must not.
	auto &fire = dynamic_cast<CampFireEntity &>(*world.Buildings().GetBuildingEntities().back());
	world.Put(fire, "Wood");
	world.Wait(0.2f);
	EXPECT_THAT(fire.ExtraData(), testing::StartsWith("255:20")) << "new fuel lights it again";
	world.Ask(world.host, [&](PlayerBuilding &b) { b.RequestTurnOffCampFire(fire.GetObjectId()); });
	world.Put(fire, "Wood");
	world.Wait(0.2f);
	EXPECT_EQ(fire.ExtraData(), "0:0") << "but not after it was put out";
}

TEST(CampFireEntity, AFarmPlotGrowsOneCropAtATime)
{
	Homestead world;
	Peer &host = world.host, &guest = world.Join();
	auto &plot = world.Build<CampFireEntity>(host, "FarmPlotKit", {0, 0, 3});
	const auto guestSeesCrop = [&] { return guest.Manager().Find<CampFireEntity>(plot.GetObjectId())->HasCrop(); };
	// One second is less than the 1.5 s that each sowing waits, so a crop is up before the seeds
	// are counted.
	for (ConvertItem &rule : plot.convertItems)
		rule.convertInterval = 1.0f;
	world.Put(plot, "WheatSeeds", 2);
	world.Put(plot, "PumpkinSeeds", 1);
	// Returns how many seeds are left. Of the three, the first sowing uses one, the second none
	// because the crop still stands, and the one after the harvest another.
	const auto sow = [&]
	{
		world.Ask(host, [&](PlayerBuilding &b) { b.RequestTurnOnCampFire(plot.GetObjectId()); });
		world.Wait(1.5f);
		return world.Stored(plot, "WheatSeeds") + world.Stored(plot, "PumpkinSeeds");
	};
	EXPECT_EQ(sow(), 2);
	EXPECT_EQ(plot.FarmData(), "WheatCrop");
	EXPECT_EQ(sow(), 2) << "the crop still stands";
	EXPECT_TRUE(guestSeesCrop());

	auto &crop = dynamic_cast<HarvestableEntity &>(*plot.ShownEntity());
	world.Strike(crop, 1.0f);
	ASSERT_TRUE(crop.IsDead());
	// The host forgets the crop at once, while the guest learns of it only after a wait.
	EXPECT_EQ(plot.FarmData(), "");
	world.Wait(0.2f);
	EXPECT_FALSE(guestSeesCrop());
	EXPECT_EQ(sow(), 1);

	world.Strike(dynamic_cast<HarvestableEntity &>(*plot.ShownEntity()), 1.0f);
	// The last seed is a pumpkin's, and its crop is now missing from the scene. Nothing can grow,
	// so the seed must not be used up.
	host->scenes.Find("MapManager")->Child("PumpkinCrop")->DestroyNow();
	EXPECT_EQ(sow(), 1) << "a seed without a crop in the scene is kept";
}

TEST(StorageEntity, PensAndStablesShowTheirFirstAnimal)
{
	Homestead world;
	Peer &host = world.host, &stranger = world.Join();
	auto &pen = world.Build<StorageEntity>(host, "PenKit", {0, 0, 3});
	world.Put(pen, "PetWhistle", 3);
	world.Wait(0.2f);
	auto &wolf = dynamic_cast<BaseMonsterCharacterEntity &>(*pen.ShownEntity());
	// Three whistles lie in the pen, but only one wolf is shown.
	EXPECT_EQ(host->scenes.All<BaseMonsterCharacterEntity>().size(), 1u);

	// The stranger has to come first, because the wolf must still be unharmed after those strikes.
	// Nine tries make it very likely that the host hits at least once.
	for (Peer *attacker : {&stranger, &host})
	{
		for (int i = 0; i < 9; ++i) // some miss
			world.Strike(wolf, 2.0f, host.Copy(*attacker));
		EXPECT_EQ(wolf.HpRate() < 1.0f, attacker == &host) << "only who may open the pen hurts what lives there";
	}
	const auto kill = [&](BaseGameEntity &animal)
	{
		host.Do(
			[&]
			{
				auto &creature = dynamic_cast<BaseMonsterCharacterEntity &>(animal);
				// Setting the life to 0 isn't the whole death, so the check that follows it is
				// called by hand. The wait then gives the pen time to react.
				creature.SetCurrentHp(0);
				creature.ValidateRecovery(nullptr);
			});
		world.Wait(4.0f);
	};
	kill(wolf);
	// The whistle of the dead animal is used up, which leaves two of three.
	EXPECT_EQ(world.Stored(pen, "PetWhistle"), 2);
	EXPECT_FALSE(pen.ShownEntity()) << "the next one waits for somebody to look";
	world.OpenAndClose(pen);
	EXPECT_TRUE(pen.ShownEntity());
	world.Take(pen, "PetWhistle", 2);
	world.OpenAndClose(pen);
	EXPECT_TRUE(host->scenes.All<BaseMonsterCharacterEntity>().empty());

	auto &tank = world.Build<StorageEntity>(host, "FishTankKit", {-6, 0, 0});
	world.Put(tank, "PetWhistle");
	// The bream lies behind the whistle, and a tank shows only what can live in it. The death of
	// the fish must cost the bream and not the item in the first slot.
	world.Put(tank, "Bream");
	world.Wait(0.2f);
	kill(*tank.ShownEntity());
	EXPECT_EQ(world.Stored(tank, "PetWhistle"), 1);
	EXPECT_EQ(world.Stored(tank, "Bream"), 0);

	auto &stable = world.Build<StorageEntity>(host, "StableKit", {6, 0, 0});
	world.Put(stable, "HorseReins");
	world.Wait(0.2f);
	// The reference is used to check later that the horse still exists after its rider has got
	// off.
	const Ref<VehicleEntity> horse = dynamic_cast<VehicleEntity *>(stable.ShownEntity());
	host.Do(
		[&]
		{
			host.Player()->Teleport({3, 0, 0});
			host.Player()->RequestEnterVehicle(horse->GetObjectId());
		});
	world.Wait(0.2f);
	host.Do([&] { host.Player()->KeyMovement(-Forward, MovementState::Forward); });
	world.Wait(1.5f);
	ASSERT_LT(horse->Position().z, -5.0f);
	host.Do([&] { host.Player()->RequestExitVehicle(); });
	world.Wait(0.5f);
	ASSERT_TRUE(horse);
	// Left far away, the horse returns to its stable, while the rider stays where they got off.
	EXPECT_LT(Distance(horse->Position(), stable.Position()), 1.0f);
	EXPECT_LT(host.Player()->Position().z, -5.0f);
}

}
