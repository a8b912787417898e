#pragma once

#include <cmath>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "benches/BarePhysics.h"
#include "benches/BenchReport.h"
#include "benches/SimulatedClients.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/MovementState.h"
#include "core/actors/PlayerCharacter.h"
#include "core/game/GameInstance.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "tests/support/TestPeer.h"
#include "world/player/BasePlayerCharacterEntity.h"

// A server with 1,000 players and 5,000 monsters, all of them walking, at 20 updates a second.
namespace Talvaro
{

inline constexpr double FrameTime = 0.05;
inline constexpr float ValleySize = 48.0f; // one area of interest: a player observes their whole valley and no other
inline constexpr int Valleys = 125, PlayersInEach = 8, MonstersInEach = 40;
inline constexpr int Players = Valleys * PlayersInEach, Monsters = Valleys * MonstersInEach;
inline constexpr std::uint8_t KeyMovementFunction = 9; // id of NetFuncKeyMovement on a player's entity

inline Vector3 ValleyOrigin(int valley)
{
	return {300.0f * static_cast<float>(valley % 12), 0.0f, 300.0f * static_cast<float>(valley / 12)};
}

inline Vector3 RandomPosition(Random &random, int valley)
{
	const float x = random.Range(9.0f, ValleySize - 9.0f), z = random.Range(9.0f, ValleySize - 9.0f);
	return ValleyOrigin(valley) + Vector3(x, TerrainHeight(x, z), z);
}

// A player's input direction: everyone walks in a circle, each with a different phase.
inline Vector3 InputDirection(std::size_t player, double time)
{
	const double angle = time * 0.5 + static_cast<double>(player);
	return {static_cast<float>(std::cos(angle)), 0.0f, static_cast<float>(std::sin(angle))};
}

// CPU time of one frame by subsystem, in seconds.
struct FrameTimes
{
	double total = 0.0, physics = 0.0, navigation = 0.0, network = 0.0;
	double Entities() const { return total - physics - navigation - network; }
};

class World
{
public:
	// `overrides` replace content files.
	explicit World(TestPeer::Files overrides = {}) : peer(MakeSettings(std::move(overrides)))
	{
		peer.Make<GameInstance>("GameInstance").SetOnGameDataLoadedCallback([] {});
		// The callbacks of a frame phase run in registration order, so these timers bracket the engine's own.
		StartTimer(FramePhase::Network);
		StartTimer(FramePhase::Physics);
		StartTimer(FramePhase::Update);
		StartTimer(FramePhase::Send);
		peer->Get<PhysicsWorld>();
		Navigation &navigation = peer->Get<Navigation>();
		manager = &SceneObject::Make(*peer, "Manager").Add<NetworkGameManager>();
		StopTimer(FramePhase::Network, frameTimes.network);
		StopTimer(FramePhase::Physics, frameTimes.physics);
		StopTimer(FramePhase::Update, frameTimes.navigation);
		StopTimer(FramePhase::Send, frameTimes.network);

		const auto hills = MakeTerrain(ValleySize);
		for (int valley = 0; valley < Valleys; ++valley)
		{
			SceneObject &ground = SceneObject::Make(*peer, "Ground");
			ground.SetPosition(ValleyOrigin(valley));
			ground.Add<MeshCollider>().SetMesh(hills);
		}
		navigation.Build();

		manager->networkPort = 0;
		manager->maxConnections = Players;
		manager->visibleRange = 60.0f;
		manager->transportFactory = [this] { return MakeMeteredTransport(sent); };
		manager->StartServer();
		crowd = std::make_unique<SimulatedClients>(Players, manager->Port());
		for (int i = 0; i < 5000 && manager->Players().size() < Players; ++i)
			Frame();
		for (const NetworkPlayer &player : manager->Players())
			players.push_back(&AddPlayer(static_cast<int>(players.size()) % Valleys, player.connection));
		for (int i = 0; i < Monsters; ++i)
			monsters.push_back(manager->Spawn(Place("Roamer", i % Valleys)).Get<NavigationAgent>());
	}

	void Frame()
	{
		const double now = peer->clock.UnscaledTime();
		crowd->Call(KeyMovementFunction,
					[now](NetWriter &call, std::size_t player)
					{
						call.Value(PackedDirection(InputDirection(player, now)));
						call.Value(MovementState::Forward);
					});
		crowd->Update(now);
		sent.clear();
		frameTimes = {};
		const double before = ThreadCpuTime();
		peer.Frame(FrameTime);
		frameTimes.total = ThreadCpuTime() - before;
	}

	TestPeer peer;
	NetworkGameManager *manager = nullptr;
	std::vector<BaseGameEntity *> players;
	std::vector<NavigationAgent *> monsters;
	std::vector<SentPacket> sent; // in the last frame
	FrameTimes frameTimes;        // of the last frame

private:
	static Application::Settings MakeSettings(TestPeer::Files files)
	{
		files.insert(
			files.end(),
			{{"Walker.json", R"({"from": "HumanMale", "PlayerCharacterEntity.movementSecure": "ServerAuthoritative"})"},
			 {"Roamer.json", R"({"from": "BoarEntity",
				"MonsterActivityComponent": {"randomWanderDistance": 12, "randomWanderDelayMax": 7}})"}});
		return TestPeer::GameContent(files);
	}
	SceneObject &Place(const char *name, int valley)
	{
		return Instantiate(*peer->content.Template(name), RandomPosition(peer->random, valley));
	}
	BaseGameEntity &AddPlayer(int valley, ConnectionId owner)
	{
		auto &player = *Place("Walker", valley).Get<BasePlayerCharacterEntity>();
		const Vector3 position = player.Position();
		SetNewPlayerCharacterData(player, "Walker", player.playerCharacters.front()->DataId(), player.EntityId());
		player.SetCurrentPosition(position); // instead of the start of the first map
		manager->Spawn(player.Self(), owner);
		return player;
	}
	void StartTimer(FramePhase part)
	{
		peer->AddFrameCallback(part, [this] { timerStart = ThreadCpuTime(); });
	}
	void StopTimer(FramePhase part, double &sum)
	{
		peer->AddFrameCallback(part, [this, &sum] { sum += ThreadCpuTime() - timerStart; });
	}

	double timerStart = 0.0;
	std::unique_ptr<SimulatedClients> crowd;
};

}
