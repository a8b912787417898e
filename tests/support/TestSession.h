#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "core/contracts/UiServices.h"
#include "core/game/GameInstance.h"
#include "core/game/NetworkSetting.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/net/transport/LanDiscovery.h"
#include "engine/net/transport/LocalTransport.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/manager/PlayerRegistry.h"
#include "session/saves/SaveFiles.h"
#include "tests/support/TestPeer.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

// A LAN session in one process, with the game's content, the real session manager and real players. It uses no game
// port, saves to memory, and its time only advances in Run. Link all_classes.
//
//   TestSession session;
//   auto &host = session.Host(), &guest = session.Join("Ada");
//   guest.Do([&] { guest.Player()->Items().RequestUseItem(0); });
//   session.Run(0.5f);
//   EXPECT_EQ(host.Copy(guest)->NonEquipItems()[0]->amount, 4);
//
// It adds two flat maps, 200 m wide with the ground at height 0 and the kill plane at -10: "Field" (start 0, 0, 0) and
// "Island" (start 0, 0, 20).
class TestSession
{
public:
	struct Settings
	{
		std::string map = "Field";        // a map id; the game's own maps work too
		std::string player = "HumanMale"; // the template of new characters
		TestPeer::Files files = {};       // more content
		std::string gameOverrides = {};   // for the game instance: R"("GameInstance.localChatDistance": 5)"
		bool hasControllers = false;      // the default controller with its camera and HUD
		LinkConditions link = {};         // can be changed later: session.Link()
		bool startsHost = true;           // otherwise there is no peer until Add
		// Decorates each peer's transport, for example to record its packets.
		std::function<std::unique_ptr<Transport>(std::unique_ptr<Transport>)> wrap = {};
		std::string dataFolder = {}; // of every peer; empty: each saves to memory
	};

	class Peer : public TestPeer
	{
	public:
		using TestPeer::TestPeer;

		std::vector<std::string> dialogs; // the descriptions of the message dialogs shown so far

		// Runs `action` with this peer as the current one, as all game code requires.
		template <class F> decltype(auto) Do(F &&action)
		{
			const PeerScope scope(App());
			return action();
		}
		LanRpgNetworkManager &Manager() const { return *manager; }
		PlayerCharacterData &Character() const { return *manager->selectedCharacter; }
		// The peer's own character; null while it is not in the world.
		BasePlayerCharacterEntity *Player() const { return manager->PlayerCharacters().owningCharacter; }
		// This peer's copy of another peer's character, or null.
		BasePlayerCharacterEntity *Copy(const Peer &owner) const
		{
			return owner.Player() ? manager->Find<BasePlayerCharacterEntity>(owner.Player()->GetObjectId()) : nullptr;
		}
		ConnectionId Connection() const { return manager->Client() ? manager->Client()->Id() : NoConnection; }
		bool IsAtHome() const { return !manager->IsClient() && App().scenes.ActiveName() == "TestHome"; }

		// Starts a session without waiting for it.
		bool Start(GameStartType type)
		{
			manager->startType = type;
			return Do([&] { return manager->StartGame(); });
		}

	private:
		friend class TestSession;
		Ref<LanRpgNetworkManager> manager;
	};

	TestSession() : TestSession(Settings{}) {}
	explicit TestSession(Settings value)
		: settings(std::move(value)), link(std::make_shared<LinkConditions>(settings.link))
	{
		RegisterAllClasses();
		content = TestPeer::GameContent(WithFixtureFiles(settings.files));
		if (settings.startsHost)
			Enter(Add("Host"), GameStartType::Host);
	}
	// Guests first; otherwise they would handle the host's shutdown.
	~TestSession()
	{
		while (!peers.empty())
			peers.pop_back();
	}

	Peer &Host() { return *peers.front(); }
	const std::vector<std::unique_ptr<Peer>> &Peers() const { return peers; }
	LinkConditions &Link() { return *link; }

	// A peer in the home scene, with a new character of this name.
	Peer &Add(const std::string &name)
	{
		Application::Settings app = content;
		app.seed = ++peerCount;
		app.dataFolder = settings.dataFolder;
		Peer &peer = *peers.emplace_back(std::make_unique<Peer>(std::move(app)));
		const PeerScope scope(peer.App());
		peer->scenes.LoadNow("TestStart");
		peer->Get<UiServices>().showMessageDialog = [&peer](const MessageDialog &dialog)
		{ peer.dialogs.push_back(dialog.description); };
		if (!settings.hasControllers)
			GameInstance::Singleton()->defaultControllerPrefab = nullptr;
		// Past the first seconds, in which a time stamp of 0 is recent.
		peer.Frames(5, 0.5);

		peer.manager = LanRpgNetworkManager::Singleton();
		peer.manager->CacheDiscovery().discoveryPort = 0;
		peer.manager->transportFactory = [this, seed = peerCount]
		{
			auto lossy = MakeLossyTransport(
				network->MakeTransport(), link, [this] { return time; }, seed);
			return settings.wrap ? settings.wrap(std::move(lossy)) : std::move(lossy);
		};
		GameInstance::Singleton()->GetNetworkSetting()->maxConnections = 1000;
		peer.manager->selectedCharacter =
			QuickStart::MakeCharacter(*peer->content.Template<BasePlayerCharacterEntity>(settings.player),
									  *GameInstance::MapInfos().Find(settings.map), name);
		peer.Character().id = "Player" + std::to_string(peerCount);
		return peer;
	}
	// Starts the peer's session and runs until its character is in the world.
	Peer &Enter(Peer &peer, GameStartType type = GameStartType::Client)
	{
		if (!peer.Start(type) || !RunUntil([&] { return peer.Player() != nullptr; }))
			throw std::runtime_error(peer.Character().characterName + " did not enter the world");
		return peer;
	}
	Peer &Join(const std::string &name = "Guest") { return Enter(Add(name)); }
	// Gives the peer the character of a guest who has joined before, and what proves to hosts that it is the same
	// player.
	static void SharePlayer(Peer &guest, Peer &peer)
	{
		peer.Character().id = guest.Character().id;
		const std::string name = peer.Character().id + SaveFiles::KeySuffix;
		const auto key = guest.Do([&] { return SaveFiles::Current().Read(name); });
		if (!peer.Do([&] { return SaveFiles::Current().Replace({{name, key->value()}}); }))
			throw std::runtime_error("the key can't be written");
	}
	// Quits the peer's game. Invalidates the reference.
	void Remove(Peer &peer)
	{
		std::erase_if(peers, [&](const auto &entry) { return entry.get() == &peer; });
	}

	// Advances all peers in turn.
	void Run(float seconds, float step = 1.0f / 60.0f)
	{
		for (double left = seconds; left > 1e-6; left -= step)
		{
			time += step;
			for (const auto &peer : peers)
				peer->Frame(step);
		}
	}
	// Runs until the condition holds. Returns false on timeout.
	bool RunUntil(const std::function<bool()> &condition, float seconds = 20.0f, float step = 1.0f / 30.0f)
	{
		for (float left = seconds; !condition(); left -= step)
		{
			if (left <= 0.0f)
				return false;
			Run(step, step);
		}
		return true;
	}

private:
	TestPeer::Files WithFixtureFiles(TestPeer::Files files) const
	{
		const std::string ground =
			R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}}}})";
		const TestPeer::Files defaults = {
			{"scenes/TestStart.json", R"({"children": {"Session": "Session", "Game": {"from": "GameInstance", )" +
										  settings.gameOverrides + (settings.gameOverrides.empty() ? "" : ", ") +
										  R"("GameInstance.homeScene": "TestHome"}}})"},
			{"scenes/TestHome.json", "{}"},
			{"scenes/FieldScene.json", ground},
			{"scenes/IslandScene.json", ground},
			{"maps/Field.json", R"({"class": "MapInfo", "scene": "FieldScene", "deadY": -10, "pvpMode": "Pvp"})"},
			{"maps/Island.json",
			 R"({"class": "MapInfo", "scene": "IslandScene", "startPosition": [0, 0, 20], "deadY": -10, "pvpMode": "Pvp"})"},
		};
		for (const auto &file : defaults)
			if (std::ranges::none_of(files, [&](const auto &given) { return given.first == file.first; }))
				files.push_back(file);
		return files;
	}

	Settings settings;
	Application::Settings content;
	std::shared_ptr<LinkConditions> link;
	std::shared_ptr<LocalNetwork> network = std::make_shared<LocalNetwork>();
	std::vector<std::unique_ptr<Peer>> peers;
	std::uint32_t peerCount = 0;
	double time = 0.0;
};

}
