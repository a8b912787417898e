// The server of `./bench world` with 5,000 buildings, 500 of them burning; compared with the same server that has their
// bare colliders in their places, baked into its navmesh.

#include "apps/all_classes/AllClasses.h"
#include "benches/CrowdedWorld.h"
#include "core/items/BaseItem.h"
#include "engine/core/math/Argon2.h"
#include "session/manager/BuildingRegistry.h"
#include "session/storage/StorageService.h"
#include "tests/support/TestSession.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerStorage.h"

using namespace Talvaro;

namespace
{

// One part of a homestead. Settle adds the offset to the ground position without turning it, so
// yaw rotates the part in place and moves nothing else.
struct Piece
{
	// Must name a template in the game's content, since Build and PlaceColliders dereference the
	// lookup unchecked.
	const char *name;
	Vector3 offset;
	float yaw;
};

// Four of these in each valley that has players.
constexpr Piece homestead[] = {
	{"FoundationBuilding", {0, 0, 0}, 0},  {"WallBuilding", {0, 0.21f, -2}, 180},
	{"WallBuilding", {2, 0.21f, 0}, 90},   {"WallBuilding", {-2, 0.21f, 0}, 270},
	{"DoorwayBuilding", {0, 0.21f, 2}, 0}, {"DoorBuilding", {0, 0.21f, 2}, 0},
	{"RoofBuilding", {0, 0.21f, 0}, 0},    {"ChestBuilding", {1, 0.21f, -1.3f}, 0},
	{"WorkbenchBuilding", {-3, 0, 0}, 90}, {"CampfireBuilding", {3.5f, 0, 2}, 0},
};
// Ten pieces at four places make 40 buildings and 4 fires in a valley, so 125 furnished valleys
// give the 5,000 buildings and 500 fires.
constexpr Vector2 homesteadPlaces[] = {{14, 14}, {34, 14}, {14, 34}, {34, 34}};

// The height is sampled at the place within the valley, before the valley's origin is added. The
// second coordinate of `place` becomes z.
Vector3 OnGround(int valley, Vector2 place)
{
	return CrowdedWorld::ValleyOrigin(valley) + Vector3(place.x, TerrainHeight(place.x, place.y), place.y);
}

// Creates the building through the registry from a save record, at full health, so that it becomes
// a complete entity and not just a placed template.
BuildingEntity &Build(CrowdedWorld &world, const char *name, Vector3 position, float yaw)
{
	const auto &prefab = *world.peer->content.Template<BuildingEntity>(name);
	BuildingSaveData record;
	record.id = fmt::format("{}", world.peer->random.Range(0, 1 << 30));
	record.dataId = prefab.DataId();
	record.currentHp = prefab.maxHp;
	record.position = position;
	record.rotation = FromEuler({0.0f, yaw, 0.0f});
	return *world.manager->Buildings().CreateBuildingEntity(record, true);
}

// Stocks the fire's storage under its own id first, then turns it on, so that it starts with its
// items already inside.
void Light(CrowdedWorld &world, CampFireEntity &fire)
{
	for (const char *item : {"Wood", "IronOre"})
		world.manager->Storages().IncreaseStorageItems(
			StorageService::IdOf(fire), CharacterItem::Create(*world.peer->content.Find<BaseItem>(item), 1, 50));
	fire.TurnOn();
}

// The bare counterpart of Build: each solid box of the template becomes an object of its own, with
// no building behind it. Triggers are left out, as they block nothing.
void PlaceColliders(CrowdedWorld &world, const char *name, Vector3 position, float yaw)
{
	// An inactive copy is enough here. It is placed like the real building so that its boxes can
	// be asked for their final positions and rotations.
	SceneObject &copy = Instantiate(*world.peer->content.Template(name),
									{.position = position, .rotation = FromEuler({0.0f, yaw, 0.0f}), .active = false});
	for (const BoxCollider *box : copy.GetAllInChildren<BoxCollider>(true))
		if (!box->IsTrigger())
		{
			SceneObject &object = SceneObject::Make(*world.peer, name);
			// The same layer as real buildings, so that code which filters by layer treats the
			// boxes of both worlds alike.
			object.SetLayer(GameInstance::Singleton()->buildingLayer);
			object.SetPositionAndRotation(box->Position(), box->Rotation());
			auto &bare = object.Add<BoxCollider>();
			bare.SetCenter(box->Center());
			bare.SetSize(box->Size());
		}
	copy.DestroyNow();
}

// Furnishes every second valley, then brings the navmesh up to date and lets the world calm down.
// Both worlds go through the same frames, so that they differ in their buildings and not in their
// age.
void Settle(CrowdedWorld &world, bool isBare)
{
	// Two worlds exist in this process. The scope selects the one that global lookups, such as
	// GameInstance::Singleton in PlaceColliders, refer to.
	const PeerScope scope(*world.peer);
	for (int valley = 0; valley < world.Valleys(); valley += 2)
	{
		for (const Vector2 place : homesteadPlaces)
			for (const Piece &piece : homestead)
			{
				const Vector3 position = OnGround(valley, place) + piece.offset;
				if (isBare)
					PlaceColliders(world, piece.name, position, piece.yaw);
				else if (auto *fire = Build(world, piece.name, position, piece.yaw).Get<CampFireEntity>())
					Light(world, *fire);
			}
		world.Frame(); // so that the fires are not all due in one frame
	}
	Navigation &navigation = world.peer->Get<Navigation>();
	// The bake has to follow the loop, since it can include just those colliders that are already
	// in place.
	if (isBare)
		navigation.Build();
	navigation.FlushObstacles();
	// Work that the placement set off should be over before anything is measured.
	for (int i = 0; i < 150; ++i)
		world.Frame();
}

// Five physics steps fall into three frames, so they are measured together.
double ThreeFrames(CrowdedWorld &world)
{
	const PeerScope scope(*world.peer);
	// A sum in seconds, not a mean: main divides it by three to print milliseconds per frame.
	double time = 0.0;
	for (int i = 0; i < 3; ++i)
	{
		world.Frame();
		time += world.frameTimes.total;
	}
	return time;
}

// The slowest frame from a change until the navmesh shows it, to the same frames without a change. The medians of many
// changes, each frame against those with as many physics steps.
template <class Change> double SlowestFrameOf(CrowdedWorld &world, Change &&change)
{
	// Six frames are two full cycles of physics steps, so frame i after a change falls at the same
	// point of the cycle as quiet frame i before it.
	constexpr int frames = 6, runs = 31;
	std::vector<double> changed[frames], quiet[frames];
	for (int run = 0; run < runs; ++run)
	{
		for (std::vector<double> &times : quiet)
		{
			world.Frame();
			times.push_back(world.frameTimes.total);
		}
		// The change runs outside Frame, so its own time is measured here and added to the first
		// frame after it. The exchange leaves zero for the other five.
		double request = MeasureThreadCpu([&] { change(run); });
		for (std::vector<double> &times : changed)
		{
			world.Frame();
			times.push_back(world.frameTimes.total + std::exchange(request, 0.0));
		}
	}
	// Medians are taken for each frame position before the largest ratio is picked. If the fifth
	// frame has a median of 6 ms after changes and 4 ms without, the result is 1.5, while a single
	// slow run changes little.
	double slowest = 0.0;
	for (int i = 0; i < frames; ++i)
		slowest = std::max(slowest, Median(changed[i]) / Median(quiet[i]));
	return slowest;
}

// Four players each try fifty codes a frame at a locked door.
void CompareGuessing(BenchReport &report, CrowdedWorld &world)
{
	BuildingEntity &door = Build(world, "DoorBuilding", OnGround(0, {24, 24}), 0);
	door.SetLockPassword(Argon2::Hash("4711", 19 << 20));
	door.SetIsLocked(true);
	std::vector<BasePlayerCharacterEntity *> guessers = world.peer->scenes.All<BasePlayerCharacterEntity>();
	// The world needs at least four characters, because resize would fill a shorter list with null
	// pointers.
	guessers.resize(4);
	const auto guess = [&]
	{
		// Each player tries "0" to "149", which covers three frames at fifty codes and never
		// includes the right one, so the callback has nothing to do.
		for (BasePlayerCharacterEntity *guesser : guessers)
			for (int code = 0; code < 3 * 50; ++code)
				guesser->Building().WhenUnlocked(door, std::to_string(code), [] {});
	};
	const auto isHashing = [](const BasePlayerCharacterEntity *guesser) { return guesser->Building().IsHashing(); };
	report.CompareMedians(
		"frame while lock codes are guessed, to one without", 1.2,
		[&]
		{
			// The requests are made outside the frames, so their cost is added to that of the
			// three frames that follow.
			const double requests = MeasureThreadCpu(guess);
			return requests + ThreeFrames(world);
		},
		[&]
		{
			// Hashes left from the guessing side would burden this one, so unmeasured frames pass
			// until no guesser has one pending.
			while (std::ranges::any_of(guessers, isHashing))
				ThreeFrames(world);
			return ThreeFrames(world);
		});
}

// Wood and Stone alternate. If the stacks lie in the order they were added, slots s and 199 - s
// hold different items, such as Stone in 0 and Wood in 199, so a request swaps them instead of
// merging them.
void FillWith200Stacks(BaseGameNetworkManager &manager, StorageEntity &chest)
{
	chest.storage = {0, 200};
	for (int i = 0; i < 200; ++i)
		manager.Storages().IncreaseStorageItems(
			StorageService::IdOf(chest),
			CharacterItem::Create(*manager.App().content.Find<BaseItem>(i % 2 ? "Wood" : "Stone"), 1, 50));
}

// Four clients have one chest of 200 slots open, and swap its stacks about as fast as their rate limit allows.
void CompareFlooding(BenchReport &report, CrowdedWorld &world)
{
	constexpr std::int16_t requestsPerFrame = 17; // with their movement, 540 of the 600 messages a second
	const Vector3 place = OnGround(0, {24, 28});
	const auto isNear = [&](const BaseGameEntity &entity)
	{ return Distance(entity.Position(), place) < CrowdedWorld::ValleySize; };
	for (BuildingEntity *building : world.peer->scenes.All<BuildingEntity>())
		if (isNear(*building))
			building->Destroy(); // a chest is out of reach behind a wall
	auto &chest = *Build(world, "SharedChestBuilding", place, 0).Get<StorageEntity>();
	FillWith200Stacks(*world.manager, chest);
	// The same distance as in isNear, so that each chosen player can reach the chest from where
	// they stand. It stays raised afterwards.
	GameInstance::Singleton()->conversationDistance = CrowdedWorld::ValleySize;
	std::vector<std::size_t> flooders;
	// Stops at the fourth player near the chest, so the world must have that many there.
	for (std::size_t i = 0; flooders.size() < 4; ++i)
		if (isNear(*world.Player(i)))
		{
			flooders.push_back(i);
			world.Player(i)->Storage().OpenStorage(StorageType::Building, &chest);
		}
	// A reference to the chest's own list, so later reads of items[0] show the current stack.
	const ItemList &items = world.manager->Storages().GetStorageEntityItems(chest);
	const auto floodedFrame = [&]
	{
		for (const std::size_t flooder : flooders)
		{
			BasePlayerCharacterEntity *player = world.Player(flooder);
			if (!player)
				throw std::runtime_error("a flooding client was disconnected");
			player->SetCurrentHp(player->MaxHp()); // the dead can't move items
			// Slots 0 to 16 trade with 199 to 183. Four clients make 68 such requests in a frame.
			for (std::int16_t slot = 0; slot < requestsPerFrame; ++slot)
				world.Call(flooder, "NetFuncSwapOrMergeStorageItem", slot, static_cast<std::int16_t>(199 - slot));
		}
		world.Frame();
		return world.frameTimes.total;
	};
	// Packets may arrive a frame late, so each side starts with three frames that aren't measured.
	constexpr int runs = 31;
	// Proof that the flood did real work: without it, requests dropped on the way would pass as a
	// fast server.
	int servedRuns = 0;
	report.CompareMedians(
		"frame under a flood of storage requests, to one without", 1.2,
		[&]
		{
			floodedFrame(), floodedFrame(), floodedFrame();
			// Four clients swap the same pair, which can bring the same kind of item back to slot
			// 0. The id still tells that it moved.
			const std::string firstId = items[0]->id; // a stack that moves gets a new id
			const double time = floodedFrame() + floodedFrame() + floodedFrame();
			servedRuns += items[0]->id != firstId;
			return time;
		},
		[&]
		{
			ThreeFrames(world);
			return ThreeFrames(world);
		},
		runs);
	// Two runs may miss: 29 of 31 pass, 28 throw.
	if (servedRuns < runs - 2)
		throw std::runtime_error("the requests did not reach the chest");
}

// The bytes that a viewer receives for a stack moved in a chest of 200 slots, to those for one moved in their bag.
double BytesOfAMove()
{
	TestSession session;
	TestSession::Peer &host = session.Host(), &guest = session.Join();
	const PeerScope scope(host.App());
	// The host's copy of the guest's character. Calling its functions here skips the guest's
	// requests, so the bytes counted are what the host sends in response.
	BasePlayerCharacterEntity &player = *host.Copy(guest);
	BuildingSaveData record;
	record.id = "Vault";
	record.dataId = host->content.Template<BuildingEntity>("SharedChestBuilding")->DataId();
	record.currentHp = 1;
	record.position = {0, 0, 2};
	auto &chest = *host.Manager().Buildings().CreateBuildingEntity(record, true)->Get<StorageEntity>();
	FillWith200Stacks(host.Manager(), chest);
	player.Storage().NetFuncOpenStorage(chest.GetObjectId(), "");
	const auto bytesOf = [&](const auto &move)
	{
		// Half a second lets earlier traffic, such as the chest's 200 stacks, arrive before the
		// counter is read.
		session.Run(0.5f, 0.05f);
		const std::uint64_t before = guest.Manager().Client()->ReceivedBytes();
		move();
		session.Run(0.02f, 0.01f);
		return static_cast<double>(guest.Manager().Client()->ReceivedBytes() - before);
	};
	const double inBag = bytesOf([&] { player.Items().NetFuncSwapOrMergeItem(0, 1); });
	// With 100 bytes for a move in the bag, main's limit of 3.0 allows 300 here, so sending the
	// whole chest again would show up.
	return bytesOf([&] { player.Storage().NetFuncSwapOrMergeStorageItem(0, 199); }) / inBag;
}
}

int main()
{
	SetLogLevel(LogLevel::Error);
	RegisterAllClasses();
	BenchReport report;
	report.Add("bytes of a move in a chest of 200 slots, to one in the bag", BytesOfAMove(), 3.0);

	// Both worlds stay alive together, so that their frames can be compared within one run.
	CrowdedWorld bare({});
	Settle(bare, true);
	CrowdedWorld built({});
	Settle(built, false);

	report.CompareMedians(
		"frame with 5,000 buildings, 500 burning, to bare colliders", 1.1, [&] { return ThreeFrames(built); },
		[&] { return ThreeFrames(bare); }, 201);

	const PeerScope scope(*built.peer);
	const auto fires = built.peer->scenes.All<CampFireEntity>();
	std::fprintf(stderr, "%zu buildings, %td burning: a frame takes %.1f ms\n",
				 built.peer->scenes.All<BuildingEntity>().size(),
				 std::ranges::count_if(fires, &CampFireEntity::IsTurnOn), ThreeFrames(built) * 1e3 / 3.0);
	// `raise` appends one wall per run, each in another valley, and `fell` destroys the wall with
	// the same run number. The rising walls must therefore be measured first.
	std::vector<BuildingEntity *> walls;
	const auto raise = [&](int run) { walls.push_back(&Build(built, "WallBuilding", OnGround(2 * run, {14, 19}), 0)); };
	const auto fell = [&](int run) { walls[static_cast<std::size_t>(run)]->Destroy(); };
	report.Add("slowest frame while a wall rises, to the median", SlowestFrameOf(built, raise), 1.3);
	report.Add("slowest frame while a wall falls, to the median", SlowestFrameOf(built, fell), 1.3);
	CompareGuessing(report, built);
	// Comes last because it destroys the buildings around its chest, including the door of
	// CompareGuessing.
	CompareFlooding(report, built);
	return report.Status();
}
