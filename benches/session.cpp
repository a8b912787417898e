// A LAN host with 200 players, all in view of each other: the frames in which the session has extra work,
// compared with the median frame, and a local chat line compared with sending the same bytes with ENet alone.

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "benches/BenchReport.h"
#include "benches/SimulatedClients.h"
#include "core/game/GameInstance.h"
#include "core/game/NetworkSetting.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/LanDiscovery.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/ChatRouter.h"
#include "session/social/PartyService.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"
#include "world/player/BasePlayerCharacterEntity.h"

using namespace Talvaro;

namespace
{

constexpr double FrameTime = 0.05;
constexpr int Players = 200;
constexpr std::uint8_t KeyMovementFunction = 9; // id of NetFuncKeyMovement on a player's entity

Application::Settings HostSettings(const TestFolder &folder)
{
	Application::Settings settings = TestPeer::GameContent({
		{"Walker.json", R"({"from": "HumanMale", "PlayerCharacterEntity.movementSecure": "ServerAuthoritative"})"},
		{"maps/Plaza.json", R"({"class": "MapInfo", "scene": "PlazaScene"})"},
		{"scenes/PlazaScene.json",
		 R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [400, 2, 400]}}}})"},
	});
	settings.dataFolder = folder.Path();
	return settings;
}

class Host
{
public:
	Host() : peer(HostSettings(folder))
	{
		auto &game = peer.Make<GameInstance>("GameInstance");
		game.SetOnGameDataLoadedCallback([] {});
		game.defaultControllerPrefab = game.owningCharacterUI = game.nonOwningCharacterUI = nullptr;
		game.localChatDistance = 100.0f;
		game.GetNetworkSetting()->networkPort = 0;
		game.GetNetworkSetting()->maxConnections = Players + 10;
		manager = &peer.Make<LanRpgNetworkManager>("Session");
		peer.Frames(2);

		manager->CacheDiscovery().discoveryPort = 0;
		manager->transportFactory = [this] { return MakeMeteredTransport(sent); };
		manager->selectedCharacter = MakeCharacter();
		manager->startType = GameStartType::Host;
		manager->StartGame();
		crowd = Connect(Players - 1);
		RunUntil(Players);
		// One party only: bench social measures the member lists.
		manager->Parties().CreateParty(*manager->PlayerCharacters().owningCharacter, false, false);
	}

	std::unique_ptr<SimulatedClients> Connect(int count)
	{
		auto clients = std::make_unique<SimulatedClients>(count, manager->Port());
		clients->writeReadyExtra = [this](NetWriter &ready) { MakeCharacter().Serialize(ready); };
		return clients;
	}

	// Returns the CPU time of the host's frame.
	double Frame()
	{
		const double now = peer->clock.UnscaledTime();
		crowd->Call(KeyMovementFunction,
					[this, now](NetWriter &call, std::size_t)
					{
						call.Value(PackedDirection(isWalking ? Vector3(std::cos(now), 0.0f, std::sin(now)) : Zero));
						call.Value(isWalking ? MovementState::Forward : MovementState{});
					});
		crowd->Update(now);
		if (newcomer)
			newcomer->Update(now);
		sent.clear();
		const double before = ThreadCpuTime();
		peer.Frame(FrameTime);
		return ThreadCpuTime() - before;
	}

	// Returns the time of the last frame.
	double RunUntil(std::size_t playerCount)
	{
		double time = 0.0;
		for (int i = 0; manager->PlayerCharacters().GetPlayerCharacters().size() != playerCount; ++i)
		{
			if (i == 20'000)
				throw std::runtime_error("the players did not connect");
			time = Frame();
		}
		return time;
	}

	bool isWalking = true;
	TestFolder folder;
	std::vector<SentPacket> sent; // in the last frame
	TestPeer peer;
	LanRpgNetworkManager *manager = nullptr;
	std::unique_ptr<SimulatedClients> crowd, newcomer;

private:
	PlayerCharacterData MakeCharacter()
	{
		const int number = characterCount++;
		PlayerCharacterData character =
			QuickStart::MakeCharacter(*peer->content.Template<BasePlayerCharacterEntity>("Walker"),
									  *GameInstance::MapInfos().Find("Plaza"), "Player" + std::to_string(number));
		character.id = character.characterName;
		character.currentPosition = {2.0f * static_cast<float>(number % 15), 0.0f,
									 2.0f * static_cast<float>(number / 15)};
		return character;
	}

	int characterCount = 0;
};

// Median CPU times in seconds, by what the frame contains.
struct FrameTimes
{
	double plain, autosave, online, join;
};

// The kinds of frames are interleaved, so that a busy machine affects them alike.
FrameTimes MeasureFrames(Host &host)
{
	LanRpgNetworkManager &manager = *host.manager;
	BasePlayerCharacterEntity &own = *manager.PlayerCharacters().owningCharacter;
	// The online pass shows by copying the level into the party's member list.
	const auto isMemberCurrent = [&]
	{
		SocialCharacterData member;
		return manager.Parties().TryGetParty(own.PartyId())->TryGetMember(own.Id(), member) &&
			   member.level == own.Level();
	};
	std::vector<double> plain, autosave, online, join;
	for (int round = 0; round < 31; ++round)
	{
		for (int i = 0; i < 40; ++i)
		{
			const bool saves = i % 13 == 9;
			manager.autoSaveDuration = saves ? 0.0f : 1e9f;
			if (isMemberCurrent())
				own.SetLevel(static_cast<std::int16_t>(own.Level() % 2 + 1));
			const double time = host.Frame();
			(saves ? autosave : isMemberCurrent() ? online : plain).push_back(time);
		}
		host.newcomer = host.Connect(1);
		// The newcomer's view of the world may be sent one frame later.
		const double spawnTime = host.RunUntil(Players + 1);
		join.push_back(std::max(spawnTime, host.Frame()));
		manager.Disconnect(manager.Connections().back());
		host.RunUntil(Players);
	}
	return {Median(plain), Median(autosave), Median(online), Median(join)};
}

}

int main()
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Error);
	Host host;
	LanRpgNetworkManager &manager = *host.manager;
	const BasePlayerCharacterEntity &own = *manager.PlayerCharacters().owningCharacter;
	const FrameTimes walking = MeasureFrames(host);
	host.isWalking = false;
	const FrameTimes standing = MeasureFrames(host);

	std::vector<double> chat, bare;
	NetWriter line;
	line.Value(ChatMessage{ChatChannel::Local, "Anybody up for the wolves in the east wood?", own.CharacterName()});
	for (int round = 0; round < 5; ++round)
	{
		std::vector<double> times;
		host.Frame();
		for (int i = 0; i < 60; ++i)
		{
			// Like the baseline, each sample includes the acknowledgements of the previous line.
			host.crowd->Update(host.peer->clock.UnscaledTime());
			host.sent.clear();
			NetReader reader(line.Bytes());
			const double before = ThreadCpuTime();
			manager.Server()->Update();
			manager.Chat().HandleChatAtServer(manager.LocalConnection(), reader);
			manager.Server()->Flush();
			times.push_back(ThreadCpuTime() - before);
		}
		if (host.sent.size() != Players)
			throw std::runtime_error("the line did not reach everybody");
		std::vector<SentPacket> packets = host.sent;
		for (std::size_t i = 0; i < packets.size(); ++i)
			packets[i].link = static_cast<LinkId>(i);
		chat.push_back(Median(times));
		bare.push_back(Median(BareEnetFrameTimes(packets, Players)));
	}

	BenchReport report;
	report.Add("session: a player joins / median frame, all walking", walking.join / walking.plain, 2.0);
	report.Add("session: a player joins / median frame, all standing", standing.join / standing.plain, 2.0);
	report.Add("session: autosave / median frame, all standing", standing.autosave / standing.plain, 1.2);
	report.Add("session: online pass / median frame, all standing", standing.online / standing.plain, 1.2);
	report.Add("session: local line to 200 neighbours / bare ENet", Median(chat) / Median(bare), 3.0);
	return report.Status();
}
