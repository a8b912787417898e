#include "engine/net/transport/LanDiscovery.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/core/math/Random.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// Question: mark, number of the search. Answer: mark, the same number, who answers, port of the game, text.
constexpr std::uint32_t questionMark = 0x3F545641, answerMark = 0x21545641;
constexpr std::size_t longestText = 1000;
constexpr int mostInFrame = 64;

sockaddr_in Address(std::uint32_t address, int port)
{
	sockaddr_in result{};
	result.sin_family = AF_INET;
	result.sin_addr.s_addr = address;
	result.sin_port = htons(static_cast<std::uint16_t>(port));
	return result;
}

// Where all machines around listen: each network of this one, and the machine itself, also when it has no network.
std::vector<std::uint32_t> BroadcastAddresses()
{
	std::vector<std::uint32_t> result{htonl(0x7FFFFFFF)};
	ifaddrs *list = nullptr;
	if (getifaddrs(&list) != 0)
		return result;
	for (const ifaddrs *entry = list; entry; entry = entry->ifa_next)
		if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && entry->ifa_flags & IFF_UP &&
			entry->ifa_flags & IFF_BROADCAST && entry->ifa_broadaddr)
		{
			sockaddr_in address;
			std::memcpy(&address, entry->ifa_broadaddr, sizeof address);
			result.push_back(address.sin_addr.s_addr);
		}
	freeifaddrs(list);
	return result;
}

}

class LanDiscovery::Socket
{
public:
	// Port 0: any. The port of a server is shared with other servers on this machine: each hears every question.
	explicit Socket(int port) : handle(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0))
	{
		const int on = 1;
		setsockopt(handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
		setsockopt(handle, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
		const sockaddr_in address = Address(htonl(INADDR_ANY), port);
		if (bind(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) != 0)
			LogError("[LanDiscovery] Port {} can't be had: games on the network stay unknown", port);
		SecureRandomBytes(&id, sizeof id);
	}
	~Socket() { close(handle); }

	void Send(const sockaddr_in &to, const NetWriter &writer) const
	{
		sendto(handle, writer.Bytes().data(), writer.Size(), 0, reinterpret_cast<const sockaddr *>(&to), sizeof to);
	}

	// False when nothing more has come.
	bool Receive(sockaddr_in &from, std::vector<std::uint8_t> &bytes) const
	{
		bytes.resize(2048);
		socklen_t length = sizeof from;
		const auto size = recvfrom(handle, bytes.data(), bytes.size(), 0, reinterpret_cast<sockaddr *>(&from), &length);
		bytes.resize(static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
		return size >= 0;
	}

	std::uint64_t id = 0;
	std::uint32_t search = 0;        // client
	std::set<std::uint64_t> answers; // to the last question: a server may hear it on several networks

private:
	int handle;
};

LanDiscovery::LanDiscovery() = default;
LanDiscovery::~LanDiscovery() = default;

void LanDiscovery::Describe(ClassInfo<LanDiscovery> &c)
{
	c.Base<Component>();
	c.Field("discoveryPort", &LanDiscovery::discoveryPort);
	c.Field("searchInterval", &LanDiscovery::searchInterval);
}

void LanDiscovery::StartServer(std::string data, int gamePort)
{
	if (data.size() > longestText)
		return LogError("[LanDiscovery] The answer has {} bytes: too long, the game stays hidden", data.size());
	serverData = std::move(data);
	serverGamePort = gamePort;
	if (!server)
		server = std::make_unique<Socket>(discoveryPort);
}

void LanDiscovery::StopServer()
{
	server = nullptr;
}

void LanDiscovery::StartClient()
{
	if (client)
		return;
	client = std::make_unique<Socket>(0);
	nextSearch = 0.0;
}

void LanDiscovery::StopClient()
{
	client = nullptr;
}

void LanDiscovery::OnDestroy()
{
	StopServer();
	StopClient();
}

void LanDiscovery::OnFrame()
{
	sockaddr_in from{};
	std::vector<std::uint8_t> bytes;
	for (int i = 0; server && i < mostInFrame && server->Receive(from, bytes); ++i)
	{
		NetReader question(bytes);
		const auto mark = question.Read<std::uint32_t>();
		const auto search = question.Read<std::uint32_t>();
		if (question.HasFailed() || mark != questionMark)
			continue;
		NetWriter answer;
		answer.Value(answerMark);
		answer.Value(search);
		answer.Value(server->id);
		answer.Value(static_cast<std::uint16_t>(serverGamePort));
		answer.Value(serverData);
		server->Send(from, answer);
	}

	// A listener may stop the search.
	for (int i = 0; client && i < mostInFrame && client->Receive(from, bytes); ++i)
	{
		NetReader answer(bytes);
		const auto mark = answer.Read<std::uint32_t>();
		const auto search = answer.Read<std::uint32_t>();
		const auto id = answer.Read<std::uint64_t>();
		const int port = answer.Read<std::uint16_t>();
		const auto text = answer.Read<std::string>();
		if (answer.HasFailed() || mark != answerMark || search != client->search || !client->answers.insert(id).second)
			continue;
		char address[INET_ADDRSTRLEN] = {};
		inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
		onReceivedBroadcast({address, port}, text);
	}

	const double now = App().clock.UnscaledTime();
	if (!client || now < nextSearch)
		return;
	nextSearch = now + searchInterval;
	client->answers.clear();
	NetWriter question;
	question.Value(questionMark);
	question.Value(++client->search);
	for (std::uint32_t address : BroadcastAddresses())
		client->Send(Address(address, discoveryPort), question);
}

}
