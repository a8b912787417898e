// A LAN host with 200 players, all in view of each other: the frames in which the session has extra work,
// compared with the median frame, and a local chat line compared with sending the same bytes with ENet alone.

#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "benches/CrowdedHost.h"
#include "engine/core/text/Log.h"
#include "session/social/ChatRouter.h"
#include "session/social/PartyService.h"

using namespace Talvaro;

namespace
{

constexpr int playerCount = CrowdedHost::Players;

// Median CPU times in seconds, by what the frame contains.
struct FrameTimes
{
	double plain, autosave, online, join;
};

// The kinds of frames are interleaved, so that a busy machine affects them alike.
FrameTimes MeasureFrames(CrowdedHost &host)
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
		const double spawnTime = host.RunUntil(playerCount + 1);
		join.push_back(std::max(spawnTime, host.Frame()));
		manager.Disconnect(manager.Connections().back());
		host.RunUntil(playerCount);
	}
	return {Median(plain), Median(autosave), Median(online), Median(join)};
}

}

int main()
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Error);
	CrowdedHost host;
	LanRpgNetworkManager &manager = *host.manager;
	BasePlayerCharacterEntity &own = *manager.PlayerCharacters().owningCharacter;
	manager.Parties().CreateParty(own, false, false); // one only: bench social measures the member lists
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
		if (host.sent.size() != playerCount)
			throw std::runtime_error("the line did not reach everybody");
		std::vector<SentPacket> packets = host.sent;
		for (std::size_t i = 0; i < packets.size(); ++i)
			packets[i].link = static_cast<LinkId>(i);
		chat.push_back(Median(times));
		bare.push_back(Median(BareEnetFrameTimes(packets, playerCount)));
	}

	BenchReport report;
	report.Add("session: a player joins / median frame, all walking", walking.join / walking.plain, 2.0);
	report.Add("session: a player joins / median frame, all standing", standing.join / standing.plain, 2.0);
	report.Add("session: autosave / median frame, all standing", standing.autosave / standing.plain, 1.2);
	report.Add("session: online pass / median frame, all standing", standing.online / standing.plain, 1.2);
	report.Add("session: local line to 200 neighbours / bare ENet", Median(chat) / Median(bare), 3.0);
	return report.Status();
}
