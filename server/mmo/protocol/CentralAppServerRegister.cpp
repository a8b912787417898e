/*
 * Keeps a server linked to the central server with two due times that Update tests in every frame.
 * A new connection leads to Register, and a refusal sets registerTime for another request. A lost
 * connection sets countdownTime, which CountDown moves on until it connects again. An empty time
 * means that nothing is due, and connecting or disconnecting on request clears both.
 */
#include "server/mmo/protocol/CentralAppServerRegister.h"

#include "engine/core/object/EnumNames.h"
#include "engine/core/text/Log.h"
#include "server/mmo/protocol/ServerProof.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double registerRetryDelay = 5.0; // seconds
// Delays the first countdown message; the further steps are one second apart.
constexpr double countdownDelay = 0.5;
constexpr int countdownSeconds = 5;

// A client's transport that is made anew by each Connect.
class DeferredTransport final : public Transport
{
public:
	explicit DeferredTransport(TransportFactory value) : factory(std::move(value)) {}

	bool Listen(int, int) override { return false; }
	void Connect(const std::string &address, int port) override
	{
		inner = factory();
		inner->Connect(address, port);
	}
	int Port() const override { return 0; }
	// Needs a transport from an earlier Connect, as a link id can only come from one. Poll, Flush
	// and Stop test for it instead, because they may be called before the first Connect.
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		inner->Send(link, channel, packet);
	}
	void Disconnect(LinkId link) override { inner->Disconnect(link); }
	bool Poll(Event &event) override { return inner && inner->Poll(event); }
	void Flush() override
	{
		if (inner)
			inner->Flush();
	}
	void Stop() override
	{
		if (inner)
			inner->Stop();
	}

private:
	TransportFactory factory;
	std::unique_ptr<Transport> inner; // there is no link without it
};

// The first setting that is present wins. The owner's factory comes before its useWebSocket flag,
// so a server with a transport of its own reaches the central server through that too.
std::unique_ptr<Transport> MakeCentralTransport(const NetworkManager &owner, const AppServer &appServer)
{
	if (appServer.centralTransportFactory)
		return appServer.centralTransportFactory();
	if (owner.transportFactory)
		return owner.transportFactory();
	return owner.useWebSocket ? MakeWebSocketTransport(owner.webSocket) : MakeUdpTransport();
}

}

// The factory keeps references to both arguments and reads them at each Connect, so they must
// outlive this link.
CentralAppServerRegister::CentralAppServerRegister(NetworkManager &owner, const AppServer &server)
	: ClientEndpoint(owner.App(), std::make_unique<DeferredTransport>([&owner, &server]
																	  { return MakeCentralTransport(owner, server); })),
	  appServer(server)
{
	HandleResponses(MMOMessageTypes::ResponseAppServerRegister);
	// Update takes in messages and runs the steps that are due; Flush sends what is queued, in a
	// phase of its own.
	App().AddFrameCallback(
		FramePhase::Network, [this] { Update(); }, &owner);
	App().AddFrameCallback(
		FramePhase::Send, [this] { Flush(); }, &owner);
}

void CentralAppServerRegister::OnStartServer()
{
	Log("Starting server");
	ConnectToCentralServer();
}

void CentralAppServerRegister::OnStopServer()
{
	Log("Stopping server");
	DisconnectFromCentralServer();
}

// Clears what an earlier link left behind, so that no old retry or countdown fires during the new
// attempt. If the attempt fails, OnDisconnected starts the next countdown.
void CentralAppServerRegister::ConnectToCentralServer()
{
	const std::string address = appServer.CentralNetworkAddress();
	Log(fmt::format("Connecting to Central Server: {}:{}", address, appServer.CentralNetworkPort()));
	isRegistered = false;
	registerTime = countdownTime = std::nullopt;
	Connect(address, appServer.CentralNetworkPort());
}

void CentralAppServerRegister::DisconnectFromCentralServer()
{
	Log("Disconnecting from Central Server");
	isRegistered = false;
	registerTime = countdownTime = std::nullopt;
	Stop();
}

void CentralAppServerRegister::Update()
{
	// Comes first, as it may report a connection or a loss, which changes the times tested below.
	ClientEndpoint::Update();
	const double now = App().clock.UnscaledTime();
	if (registerTime && now >= *registerTime)
		Register();
	if (countdownTime && now >= *countdownTime)
		CountDown();
}

void CentralAppServerRegister::OnConnected()
{
	LogInfo("OnPeerConnected.");
	Log("Connected to Central Server");
	if (onConnected)
		onConnected();
	Register();
}

void CentralAppServerRegister::OnDisconnected(const DisconnectInfo &info)
{
	LogInfo("OnPeerDisconnected. disconnectInfo.Reason: {}", NameOf(info.reason));
	Stop();
	Log("Disconnected from Central Server");
	const bool isOtherVersion = info.reason == DisconnectReason::InvalidProtocol;
	if (isOtherVersion || info.reason == DisconnectReason::ConnectionFailed ||
		info.reason == DisconnectReason::HostUnreachable)
		LogWarning("[{}] The central server at {}:{} {}", PeerTypeName(appServer.PeerType()),
				   appServer.CentralNetworkAddress(), appServer.CentralNetworkPort(),
				   isOtherVersion ? "runs another version of the game" : "can't be reached");
	isRegistered = false;
	// A pending retry would send its request without a link. OnConnected registers anew after the
	// reconnect.
	registerTime.reset();
	countdown = countdownSeconds;
	countdownTime = App().clock.UnscaledTime() + countdownDelay;
}

void CentralAppServerRegister::OnNetworkError(const std::string &error)
{
	LogError("OnNetworkError endPoint: {}", error);
}

void CentralAppServerRegister::Register()
{
	// Cleared before the request, or Update would send another one in each frame until the answer
	// arrives.
	registerTime.reset();
	const CentralServerPeerInfo peerInfo{.peerType = appServer.PeerType(),
										 .networkAddress = appServer.AppAddress(),
										 .networkPort = appServer.AppPort(),
										 .extra = appServer.AppExtra()};
	Request<ResponseAppServerRegisterMessage>(MMOMessageTypes::RequestAppServerRegister,
											  MakeServerProof(App(), peerInfo),
											  std::bind_front(&CentralAppServerRegister::OnAppServerRegistered, this));
}

void CentralAppServerRegister::OnAppServerRegistered(AckResponseCode code,
													 const ResponseAppServerRegisterMessage &response)
{
	using Error = ResponseAppServerRegisterMessage::Error;
	// A retry is only planned while the link stands and no registration has been accepted; after a
	// loss, the countdown takes over. A timeout comes with an empty response, so the warning then
	// names the code instead of the error.
	if (code == AckResponseCode::Success)
		isRegistered = true;
	else if (IsConnected() && !isRegistered)
	{
		// A killed predecessor keeps its place until the central server has timed it out.
		registerTime = App().clock.UnscaledTime() + registerRetryDelay;
		LogWarning("[{}] The central server did not accept this server ({}){}: asking again in {} seconds",
				   PeerTypeName(appServer.PeerType()),
				   response.error == Error::None ? NameOf(code) : NameOf(response.error),
				   response.error == Error::InvalidHash ? ", which needs the same \"clusterKey\"" : "",
				   static_cast<int>(registerRetryDelay));
	}
	if (onAppServerRegistered)
		onAppServerRegistered(code, response);
}

// Runs once per step. After a loss at 0 s it logs 5 at 0.5 s, 4 at 1.5 s and so on down to 1 at
// 4.5 s, then finds 0 at 5.5 s and connects.
void CentralAppServerRegister::CountDown()
{
	if (countdown == 0)
		return ConnectToCentralServer();
	Log(fmt::format("Reconnect to central in {} seconds...", countdown--));
	countdownTime = App().clock.UnscaledTime() + 1.0;
}

void CentralAppServerRegister::Log(std::string_view text) const
{
	LogInfo("[{}] {}", PeerTypeName(appServer.PeerType()), text);
}

}
