#pragma once

#include "benches/CrowdedMapServer.h"
#include "engine/physics/navigation/Navigation.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "session/social/ChatRouter.h"

namespace Talvaro::MMO
{

// A crowded map server, a server of the game's first map, a chat server and one real client, all on UDP. Sockets are
// served on the main thread, so that its CPU time includes them.
class ClusterTravel
{
public:
	explicit ClusterTravel(const std::filesystem::path &databaseFile)
		: plaza(databaseFile, {.transport = [this] { return MakeMeteredTransport(sent); }}),
		  village(databaseFile, {.mapId = "Bellbrook", .players = 0, .transport = Udp}), chatPeer(TestPeer::Files{}),
		  clientPeer(CrowdedMapServer::Content())
	{
		{
			const PeerScope scope(*chatPeer);
			chat = &chatPeer.Make<ChatNetworkManager>();
			chat->networkPort = 0;
			chat->transportFactory = Udp;
			chat->centralTransportFactory = plaza.manager->centralTransportFactory;
			chat->StartServer();
		}
		Link(plaza, village);
		Link(village, plaza);
		{
			const PeerScope scope(*plaza.peer);
			plaza.StoreAccount(traveller, Vector3(168.0f, 0.0f, 168.0f));
		}

		StartGame(loadingPeer);
		client = &StartGame(clientPeer);
		const PeerScope scope(*clientPeer);
		client->transportFactory = Udp;
		client->clientUserId = client->clientCharacterId = traveller;
		client->clientAccessToken = "token";
		client->StartClient("127.0.0.1", plaza.manager->Port());
		RunUntil([&] { return IsOn(plaza) && chat->MapServerCount() == 2; });
	}

	// From the crowded map to the village, until the client has its character again: the CPU time of the servers, their
	// database threads and the client, less what as many frames cost without a warp.
	// This is the cost, not the wait: the steps take seven to eight server frames in turn, however little work each
	// has.
	double Warp()
	{
		GoTo(plaza, Vector3(168.0f, 0.0f, 168.0f));
		SaveAll(plaza);
		const auto usualFrame = [this](CrowdedMapServer &server)
		{
			std::vector<double> times(9);
			std::ranges::generate(times, [&] { return TimeFrame(server); });
			return Median(times);
		};
		const double plazaFrame = usualFrame(plaza), villageFrame = usualFrame(village);

		charactersInView = clientPeer->scenes.All<BasePlayerCharacterEntity>().size();
		bool isSentOn = false;
		client->onClientWarp.Add(client, [&] { isSentOn = true; });
		double time = MeasureProcessCpu([&] { BeginWarp(plaza, village, Vector3(0.0f, 1.0f, -6.0f)); });
		for (int frames = 0; !IsOn(village); ++frames)
		{
			if (frames == 5'000)
				throw std::runtime_error("the warp did not end");
			time += isSentOn ? TimeFrame(village) - villageFrame : TimeFrame(plaza) - plazaFrame;
		}
		client->onClientWarp.RemoveAll(client);
		clientPeer->Get<Navigation>().FlushObstacles(); // its worker would run on into the baseline
		return time;
	}

	// The client's share of a warp: the change to the same scene from one with as many characters.
	double LoadScene()
	{
		const PeerScope scope(*loadingPeer);
		loadingPeer->scenes.LoadNow("PlazaScene");
		for (std::size_t i = 0; i < charactersInView; ++i)
			Instantiate(*loadingPeer->content.Template<BasePlayerCharacterEntity>("Walker"));
		loadingPeer.Frames(2);
		return MeasureProcessCpu(
			[&]
			{
				loadingPeer->scenes.LoadNow(village.manager->onlineScene);
				loadingPeer.Frame();
			});
	}

	// The databases' share.
	double SaveAndRead()
	{
		const Shared<PlayerCharacterData> character = plaza.database->ReadCharacter(traveller, traveller);
		return MeasureProcessCpu(
			[&]
			{
				plaza.database->UpdateCharacter(*character);
				DoNotOptimize(village.database->ReadCharacter(traveller, traveller));
			});
	}

	// From the village to the crowd: the CPU time of the three servers.
	double Line(ChatChannel channel)
	{
		GoTo(village, Vector3(0.0f, 1.0f, -6.0f));
		village.peer.Frame(5.0f); // renews the allowance for chat
		{
			const PeerScope scope(*clientPeer);
			client->Client()->Update();
			client->Chat().EnterChat(channel, "Who comes along to the caverns tonight?", traveller,
									 CrowdedMapServer::NameOf(0));
			client->Client()->Flush();
		}
		plaza.crowd->Update(plaza.peer->clock.UnscaledTime());
		sent.clear();
		const double time = MeasureThreadCpu(
			[&]
			{
				Pass(village.peer, *village.manager->Server(), *village.manager->ChatLink().Client());
				Pass(chatPeer, *chat->Server(), *chat->Server());
				for (CrowdedMapServer *server : {&plaza, &village})
					Pass(server->peer, *server->manager->ChatLink().Client(), *server->manager->Server());
				plaza.manager->Server()->Update();
			});
		if (sent.size() != (channel == ChatChannel::Global ? CrowdedMapServer::Players : 1))
			throw std::runtime_error("the line did not reach its readers");
		return time;
	}

	// Baseline: the last line's bytes on the same hops.
	double BareLine()
	{
		std::vector<SentPacket> toReaders = sent;
		for (std::size_t i = 0; i < toReaders.size(); ++i)
			toReaders[i].link = static_cast<LinkId>(i);
		const SentPacket one[] = {toReaders.front()}, two[] = {one[0], {1, one[0].channel, one[0].size}};
		bareVillage.SendToServer(one);
		double time = bareVillage.Frame(one);
		time += MeasureThreadCpu([&] { bareChat.SendToServer(one); });
		return time + bareChat.Frame(two) + barePlaza.Frame(toReaders);
	}

private:
	static std::unique_ptr<Transport> Udp() { return MakeUdpTransport(60.0); }

	// A player's game without windows.
	static MapNetworkManager &StartGame(TestPeer &peer)
	{
		const PeerScope scope(*peer);
		auto &game = peer.Make<GameInstance>("GameInstance");
		game.SetOnGameDataLoadedCallback([] {});
		game.defaultControllerPrefab = nullptr;
		auto &session = peer.Make<MapNetworkManager>();
		peer.Frames(2);
		return session;
	}

	static double MeasureProcessCpu(const std::function<void()> &work)
	{
		const double start = ProcessCpuTime();
		work();
		return ProcessCpuTime() - start;
	}
	// A frame of a server, with its database jobs, and one of the chat server and the client.
	double TimeFrame(CrowdedMapServer &server)
	{
		server.crowd->Update(server.peer->clock.UnscaledTime());
		return MeasureProcessCpu(
			[&]
			{
				server.peer.Frame(CrowdedMapServer::FrameTime);
				server.database->Jobs().Wait();
				chatPeer.Frame(CrowdedMapServer::FrameTime);
				clientPeer.Frame(CrowdedMapServer::FrameTime);
			});
	}

	// Afterwards no periodic save falls into the measurement, and the next one holds little more than the traveller.
	void SaveAll(CrowdedMapServer &server)
	{
		const std::uint64_t landed = server.manager->Saves().LandedSaves();
		server.manager->autoSaveDuration = 0.0f;
		while (server.manager->Saves().LandedSaves() == landed)
			TimeFrame(server);
		server.manager->autoSaveDuration = 1e9f;
		while (server.manager->Saves().IsSaving())
			TimeFrame(server);
	}

	static void Pass(TestPeer &peer, Endpoint &from, Endpoint &to)
	{
		const PeerScope scope(*peer);
		from.Update();
		to.Flush();
	}

	// What the central server would announce.
	void Link(CrowdedMapServer &server, const CrowdedMapServer &other)
	{
		const std::string otherId = [&]
		{
			const PeerScope scope(*other.peer);
			return other.manager->AppExtra();
		}();
		const PeerScope scope(*server.peer);
		server.manager->mapServerConnectionIdsBySceneName[otherId] = {0, CentralServerPeerType::MapServer, "127.0.0.1",
																	  other.manager->Port(), otherId};
		server.manager->ChatLink().transportFactory = Udp;
		server.manager->ChatLink().StartClient(*server.manager, "127.0.0.1", chat->Port());
	}

	bool IsOn(const CrowdedMapServer &server) const
	{
		return server.manager->PlayerCharacters().TryGetPlayerCharacterById(traveller) &&
			   client->PlayerCharacters().owningCharacter;
	}
	void BeginWarp(CrowdedMapServer &from, CrowdedMapServer &to, Vector3 position)
	{
		const PeerScope scope(*from.peer);
		from.manager->WarpCharacter(*from.manager->PlayerCharacters().TryGetPlayerCharacterById(traveller),
									&to == &plaza ? "Plaza" : "Bellbrook", position);
	}
	void GoTo(CrowdedMapServer &server, Vector3 position)
	{
		if (IsOn(server))
			return;
		BeginWarp(&server == &plaza ? village : plaza, server, position);
		RunUntil([&] { return IsOn(server); });
	}
	// And ten frames more, for what is still under way.
	void RunUntil(const std::function<bool()> &condition)
	{
		for (int frames = 0, settling = 10; settling > 0; settling -= condition())
		{
			if (++frames == 5'000)
				throw std::runtime_error("the client did not arrive");
			for (CrowdedMapServer *server : {&plaza, &village})
			{
				const PeerScope scope(*server->peer);
				server->Frame();
			}
			chatPeer.Frame(CrowdedMapServer::FrameTime);
			clientPeer.Frame(CrowdedMapServer::FrameTime);
		}
	}

	const std::string traveller = "Traveller";
	std::vector<SentPacket> sent; // by the crowded server
	CrowdedMapServer plaza, village;
	TestPeer chatPeer, clientPeer, loadingPeer{CrowdedMapServer::Content()};
	ChatNetworkManager *chat = nullptr;
	MapNetworkManager *client = nullptr;
	std::size_t charactersInView = 0; // of the client, when its last warp began
	BareEnet bareVillage{1}, bareChat{2}, barePlaza{CrowdedMapServer::Players};
};

}
