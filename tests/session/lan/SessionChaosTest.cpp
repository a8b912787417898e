#include <map>

#include <gtest/gtest.h>

#include "character/records/BuildingSaveData.h"
#include "core/contracts/EntityTemplates.h"
#include "session/manager/BuildingRegistry.h"
#include "session/saves/StorageSaveData.h"
#include "session/saves/WorldSaveData.h"
#include "session/storage/LanStorageService.h"
#include "tests/support/TestSession.h"
#include "world/buildings/BuildingEntity.h"

using namespace Talvaro;

namespace
{

// Tokens move between the players' gold, the host's storage and the buildings of two maps, while sessions start and
// end at random moments and the host's disk fills and empties. Whenever everybody has stopped, the save files must hold
// all tokens exactly once.
// All seeds but the first run with delay and loss.
class SessionChaos : public testing::TestWithParam<int>
{
protected:
	using Peer = TestSession::Peer;
	static constexpr int tokensEach = 1000, hutId = 77;
	static constexpr float step = 0.1f;

	SessionChaos()
		: session({.files = {{"Hut.json", R"({"BuildingEntity": {"dataId": 77}})"}}, .startsHost = false}),
		  random(GetParam())
	{
		if (GetParam() > 1)
			session.Link() = {.delay = 0.15, .jitter = 0.03, .loss = 0.05};
		for (const char *name : {"Host", "Ada", "Bo"})
		{
			Peer &peer = session.Add(name);
			const PeerScope scope(peer.App());
			peer.Manager().autoSaveDuration = 0.0f;
			peer.Character().gold = tokensEach;
			peer.Character().nonEquipItems.Clear(); // keeps the many saves short
			GameInstance::AddBuildingEntities({peer->content.Template<BuildingEntity>("Hut")});
			GameInstance::Singleton()->SaveSystem()->SaveCharacter(peer.Character());
		}
		Host()->AddFrameCallback(FramePhase::LateUpdate, [this] { FillDisk(); });
	}
	// Fails whatever the host saves in the same frame.
	void FillDisk()
	{
		if (isDiskFull)
			SaveFiles::Current().Write("_storage_rest.sav",
									   [this](SaveWriter &) -> std::string_view
									   { return isDiskFull ? throw std::runtime_error("the disk is full") : "saved"; });
	}

	Peer &Host() { return session.Host(); }
	Peer &AnyPeer() { return *session.Peers()[random.Range(0, 3)]; }
	static PlayerCharacterData Saved(Peer &peer)
	{
		return peer.Do([] { return GameInstance::Singleton()->SaveSystem()->LoadCharacters().at(0); });
	}
	// A guest saves only what has arrived, so they wait for tokens that are on their way. The host never waits.
	void AwaitGifts(Peer &peer)
	{
		if (&peer != &Host())
			session.RunUntil([&]
							 { return !peer.Manager().IsClient() || Saved(peer).gold == tokensEach + gifts[&peer]; },
							 3.0f, step);
	}
	void Stop(Peer &peer)
	{
		AwaitGifts(peer);
		peer.Do([&] { peer.Manager().StopHost(); });
	}
	void Restart(Peer &peer)
	{
		Stop(peer);
		peer.Manager().selectedCharacter = Saved(peer);
		peer.Start(&peer == &Host() ? GameStartType::Host : GameStartType::Client);
	}

	void MoveTokens()
	{
		const PeerScope scope(Host().App());
		BasePlayerCharacterEntity *host = Host().Player();
		if (!host)
			return;
		host->SetGold(host->Gold() - 2);
		Host().Manager().Storages().storageItems[{StorageType::Player, "Chest"}].Add(CharacterItem::Create(1));
		BuildingSaveData hut;
		hut.id = std::to_string(++hutCount);
		hut.dataId = hutId;
		hut.currentHp = 1;
		Host().Manager().Buildings().CreateBuildingEntity(hut, false);
		Peer &other = AnyPeer();
		BasePlayerCharacterEntity *receiver =
			Host().Manager().PlayerCharacters().TryGetPlayerCharacter(other.Connection());
		if (receiver && other.Player())
		{
			host->SetGold(host->Gold() - 1);
			receiver->SetGold(receiver->Gold() + 1);
			++gifts[&other];
		}
	}

	void Disturb()
	{
		Peer &peer = AnyPeer();
		const int action = random.Range(0, 10);
		if (random.Value() < 0.3f)
		{
			for (const auto &guest : session.Peers())
				AwaitGifts(*guest); // a full disk sends them home
			isDiskFull = !isDiskFull;
			Host().Do([&] { FillDisk(); });
			session.Run(5 * step, step);
		}
		// Tokens given in the frame in which a connection is cut are never sent.
		if (&peer == &Host() || action >= 3)
			MoveTokens();
		if (action < 1)
			Stop(peer);
		else if (action < 3 && &peer != &Host())
			Host().Do([&] { Host().Manager().Disconnect(peer.Connection()); });
		else if (action < 7 && (action < 4 || !peer.Manager().IsClient()))
			Restart(peer);
		else if (action >= 8 && Host().Player())
		{
			const char *map = Host()->scenes.ActiveName() == "FieldScene" ? "Island" : "Field";
			Host().Do([&] { Host().Manager().WarpCharacter(*Host().Player(), map, Zero); });
			++warpCount;
		}
	}

	void ExpectOnlyOwnedPlayers()
	{
		LanRpgNetworkManager &manager = Host().Manager();
		for (NetworkIdentity *object : manager.Spawned())
			if (auto *player = object->Get<BasePlayerCharacterEntity>())
			{
				EXPECT_EQ(manager.PlayerCharacters().TryGetPlayerCharacter(object->Owner()), player);
				EXPECT_TRUE(manager.Server()->IsConnected(object->Owner()));
			}
		if (Host().Player())
		{
			EXPECT_EQ(Host()->scenes.All<BuildingEntity>().size(), manager.Buildings().GetBuildingEntities().size());
			EXPECT_EQ(Host()->scenes.All<BasePlayerCharacterEntity>().size(),
					  manager.PlayerCharacters().GetPlayerCharacters().size());
		}
	}

	int SavedTokens()
	{
		int tokens = 0;
		for (const auto &peer : session.Peers())
			tokens += Saved(*peer).gold;
		const PeerScope scope(Host().App());
		const std::string id = Host().Character().id;
		StorageSaveData storages;
		EXPECT_EQ(storages.LoadPersistentData(id), "");
		tokens += static_cast<int>(storages.storageItems.size());
		for (const char *map : {"Field", "Island"})
		{
			WorldSaveData world;
			EXPECT_EQ(world.LoadPersistentData(id, map), "");
			tokens += static_cast<int>(world.buildings.size());
		}
		return tokens;
	}

	bool isDiskFull = false; // the host's, who tries once more as they quit
	TestSession session;
	Random random;
	std::map<const Peer *, int> gifts; // tokens received from the host
	int hutCount = 0, warpCount = 0;
};

}

TEST_P(SessionChaos, SaveFilesNeitherLoseNorDouble)
{
	for (int i = 1; i <= 100; ++i)
	{
		SCOPED_TRACE(i);
		for (const auto &peer : session.Peers())
			if (!peer->Manager().IsClient() && random.Value() < 0.7f)
				Restart(*peer);
		session.Run(step * static_cast<float>(random.Range(1, 20)), step);
		ExpectOnlyOwnedPlayers();
		Disturb();
		session.Run(step, step);
		if (i % 10 != 0)
			continue;
		for (const auto &peer : session.Peers())
			Stop(*peer);
		ASSERT_EQ(SavedTokens(), 3 * tokensEach);
	}
	EXPECT_GT(hutCount, 10);
	EXPECT_GT(warpCount, 2);
	EXPECT_GT(Saved(*session.Peers()[1]).gold + Saved(*session.Peers()[2]).gold, 2 * tokensEach);

	session.Run(1.0f, step);
	for (const auto &peer : session.Peers())
	{
		EXPECT_TRUE(peer->IsAtHome());
		EXPECT_TRUE(peer->App().scenes.All<BaseGameEntity>(true).empty());
	}
}

INSTANTIATE_TEST_SUITE_P(Seeds, SessionChaos, testing::Values(1, 2, 20));
