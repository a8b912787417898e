/*
 * Plays either end of the chat link. As server it admits a connection to mapServerConnectionIds
 * once its proof holds, sends it the characters known so far, and relays what it reports to the
 * others; the handlers drop chat and updates from a connection that is not in that set. The
 * characters, and the index of their names, serve to brief such newcomers and to route whispers.
 * As client it sends the proof on connecting, hands each decoded message to the MapNetworkManager
 * given to StartClient, and lets UpdateNetwork start a lost link again.
 */
#include "server/mmo/chat/ChatNetworkManager.h"

#include "character/social/ChatMessage.h"
#include "engine/core/object/EnumNames.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/protocol/ServerProof.h"
#include "session/social/SocialMessages.h"

namespace Talvaro::MMO
{

// Constant initialization makes the hooks usable before any dynamic initializer runs. This one is
// called from CentralLink, the others at the start of the method they name.
constinit DevExtHook<ChatNetworkManager> ChatNetworkManager::onInitCentralAppServerRegisterHook{
	"ChatNetworkManager", "OnInitCentralAppServerRegister"};
constinit DevExtHook<ChatNetworkManager> ChatNetworkManager::registerServerMessagesHook{"ChatNetworkManager",
																						"RegisterServerMessages"};
constinit DevExtHook<ChatNetworkManager> ChatNetworkManager::registerClientMessagesHook{"ChatNetworkManager",
																						"RegisterClientMessages"};
constinit DevExtHook<ChatNetworkManager> ChatNetworkManager::cleanHook{"ChatNetworkManager", "Clean"};
constinit DevExtHook<ChatNetworkManager> ChatNetworkManager::onStartServerHook{"ChatNetworkManager", "OnStartServer"};
constinit DevExtHook<ChatNetworkManager, ClientEndpoint &> ChatNetworkManager::onStartClientHook{"ChatNetworkManager",
																								 "OnStartClient"};

void ChatNetworkManager::Describe(ClassInfo<ChatNetworkManager> &c)
{
	c.Base<NetworkManager>();
	DescribeAppServer(c);
	c.Fields<&ChatNetworkManager::writeLog>();
}

void ChatNetworkManager::OnCreate()
{
	NetworkManager::OnCreate();
	// Builds the central link now, so its hook runs before the server starts; later calls return
	// the same object.
	CentralLink();
}

void ChatNetworkManager::Clean()
{
	cleanHook(*this);
	// These are emptied together: a name left without its character would make ServerOf throw.
	mapServerConnectionIds.clear();
	mapUsersById.clear();
	characterIdsByName.clear();
}

// --- client

void ChatNetworkManager::StartClient(MapNetworkManager &mapServer, const std::string &address, int port)
{
	// Set before the start, because the connection callbacks use it. It is not owned, so the map
	// server must live until StopLink. While it is set, a lost link is retried.
	mapNetworkManager = &mapServer;
	networkAddress = address;
	networkPort = port;
	StartClient();
}

void ChatNetworkManager::StopLink()
{
	// Cleared before the stop, so that a disconnect reported meanwhile schedules no new attempt.
	mapNetworkManager = nullptr;
	reconnectTime.reset();
	StopClient();
}

void ChatNetworkManager::UpdateNetwork()
{
	NetworkManager::UpdateNetwork();
	// The time is not cleared here but in OnStartClient, once the attempt is under way.
	if (reconnectTime && App().clock.UnscaledTime() >= *reconnectTime)
		StartClient();
}

// Registers a handler that decodes the whole message before it calls the map server. The pointer
// is read on arrival, not on registration, so a message that comes after StopLink is dropped, as
// is one that can't be decoded.
template <class Message>
void ChatNetworkManager::PassToMapServer(std::uint16_t messageId, void (MapNetworkManager::*handler)(const Message &))
{
	Client()->Handle(messageId,
					 [this, handler](ConnectionId, NetReader &reader)
					 {
						 const auto message = reader.Read<Message>();
						 if (!reader.HasFailed() && mapNetworkManager)
							 (mapNetworkManager->*handler)(message);
					 });
}

void ChatNetworkManager::RegisterClientMessages()
{
	registerClientMessagesHook(*this);
	NetworkManager::RegisterClientMessages();
	Client()->HandleResponses(MMOMessageTypes::ResponseAppServerRegister);
	// These six ids are the ones the server side relays; a new kind of relayed message needs an
	// entry here and in RegisterServerMessages.
	PassToMapServer(MMOMessageTypes::Chat, &MapNetworkManager::OnChatMessageReceive);
	PassToMapServer(MMOMessageTypes::UpdateMapUser, &MapNetworkManager::OnUpdateMapUser);
	PassToMapServer(MMOMessageTypes::UpdatePartyMember, &MapNetworkManager::OnUpdatePartyMember);
	PassToMapServer(MMOMessageTypes::UpdateParty, &MapNetworkManager::OnUpdateParty);
	PassToMapServer(MMOMessageTypes::UpdateGuildMember, &MapNetworkManager::OnUpdateGuildMember);
	PassToMapServer(MMOMessageTypes::UpdateGuild, &MapNetworkManager::OnUpdateGuild);
}

void ChatNetworkManager::OnStartClient(ClientEndpoint &endpoint)
{
	onStartClientHook(*this, endpoint);
	NetworkManager::OnStartClient(endpoint);
	// Without this the due time would stay in the past and UpdateNetwork would call StartClient on
	// each update.
	reconnectTime.reset();
}

void ChatNetworkManager::OnClientConnected()
{
	NetworkManager::OnClientConnected();
	// Messages are ordered, so the map server need not wait for the answer.
	Client()->Request(MMOMessageTypes::RequestAppServerRegister,
					  MakeServerProof(App(), {.peerType = CentralServerPeerType::MapServer}),
					  [](AckResponseCode code, NetReader &)
					  {
						  // A timeout is not logged here. After a refusal the server also
						  // disconnects, so the retry sends the proof again and the warning can
						  // repeat.
						  if (code == AckResponseCode::Error)
							  LogWarning("[ChatNetworkManager] The chat server did not accept this server, which needs "
										 "the same \"clusterKey\": chat stays on this map");
					  });
	if (mapNetworkManager)
		mapNetworkManager->OnChatServerConnected();
}

void ChatNetworkManager::OnClientDisconnected(const DisconnectInfo &info)
{
	constexpr int reconnectDelay = 5; // seconds
	NetworkManager::OnClientDisconnected(info);
	// Without a map server there is nobody to reconnect for: StopLink has run, or the client was
	// started without one.
	if (!mapNetworkManager || App().IsQuitting())
		return;
	LogWarning("[ChatNetworkManager] No link to the chat server at {}:{} ({}): trying again in {} seconds",
			   networkAddress, networkPort, NameOf(info.reason), reconnectDelay);
	// Lost at 100.0, the link is started again by the first update at or after 105.0.
	reconnectTime = App().clock.UnscaledTime() + reconnectDelay;
}

void ChatNetworkManager::OnStopClient()
{
	// Clean empties the server's tables. On a peer that is also the server, stopping just the
	// client must not forget the proven map servers.
	if (!IsServer())
		Clean();
	NetworkManager::OnStopClient();
}

// --- server

CentralAppServerRegister &ChatNetworkManager::CentralLink()
{
	if (!centralLink)
	{
		centralLink = std::make_unique<CentralAppServerRegister>(*this, *this);
		// Called after the pointer is set, so a hook that asks for CentralLink gets this object
		// instead of building another.
		onInitCentralAppServerRegisterHook(*this);
	}
	return *centralLink;
}

void ChatNetworkManager::OnStartServer()
{
	onStartServerHook(*this);
	CentralLink().OnStartServer();
	NetworkManager::OnStartServer();
}

void ChatNetworkManager::OnStopServer()
{
	// Emptied first, so that a peer whose disconnect is reported during the stop is no longer
	// known and no removals are broadcast for it.
	Clean();
	CentralLink().OnStopServer();
	NetworkManager::OnStopServer();
}

void ChatNetworkManager::RegisterServerMessages()
{
	registerServerMessagesHook(*this);
	NetworkManager::RegisterServerMessages();
	RegisterServerMessage(MMOMessageTypes::RequestAppServerRegister, &ChatNetworkManager::HandleProofAtServer);
	RegisterServerMessage(MMOMessageTypes::Chat, &ChatNetworkManager::HandleChatAtServer);
	RegisterServerMessage(MMOMessageTypes::UpdateMapUser, &ChatNetworkManager::HandleUpdateMapUserAtServer);
	// Party and guild changes are relayed undecoded, to all proven map servers except the one that
	// sent them.
	for (const std::uint16_t messageId : {MMOMessageTypes::UpdatePartyMember, MMOMessageTypes::UpdateParty,
										  MMOMessageTypes::UpdateGuildMember, MMOMessageTypes::UpdateGuild})
		Server()->Handle(messageId,
						 [this, messageId](ConnectionId sender, NetReader &message)
						 {
							 if (mapServerConnectionIds.contains(sender))
								 Broadcast(messageId, message.Remaining(), sender);
						 });
}

void ChatNetworkManager::HandleProofAtServer(ConnectionId sender, NetReader &message)
{
	using Response = ResponseAppServerRegisterMessage;
	// The header comes first in the message; its ackId ties the answer to the request.
	const auto header = message.Read<BaseAckMessage>();
	const auto request = message.Read<RequestAppServerRegisterMessage>();
	if (message.HasFailed())
		return;

	const bool isProven = IsProvenServer(*Server(), sender, request);
	// Sent before the disconnect below, so that a refused server can learn the reason.
	Answer(*Server(), sender, MMOMessageTypes::ResponseAppServerRegister, header.ackId,
		   Response{isProven ? Response::Error::None : Response::Error::InvalidHash});
	if (!isProven)
		return Disconnect(sender);
	Server()->LiftLimits(sender);
	// A repeated proof inserts nothing, so each connection gets the list of characters once.
	if (mapServerConnectionIds.insert(sender).second)
		for (const auto &[id, user] : mapUsersById)
			UpdateMapUser(sender, UpdateType::Add, user.data);
}

void ChatNetworkManager::OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info)
{
	NetworkManager::OnPeerDisconnected(connection, info);
	// A connection that never proved itself can hold no characters. Erasing the others first also
	// keeps the removals below from being sent to the lost link.
	if (mapServerConnectionIds.erase(connection) == 0)
		return;
	// The ids are copied first, since RemoveMapUser takes entries out of the map that this loop
	// walks. A character who has already warped has another server by now and stays.
	std::vector<std::string> characterIds;
	for (const auto &[id, user] : mapUsersById)
		if (user.server == connection)
			characterIds.push_back(id);
	for (const std::string &id : characterIds)
		RemoveMapUser(id);
}

ClientStanding ChatNetworkManager::StandingOf(ConnectionId connection) const
{
	return mapServerConnectionIds.contains(connection) ? ClientStanding::Member : ClientStanding::Anonymous;
}

void ChatNetworkManager::HandleChatAtServer(ConnectionId sender, NetReader &message)
{
	// Taken before Read moves the reader on, so the line can be relayed byte for byte; the decoded
	// copy serves for routing and the log.
	const auto bytes = message.Remaining();
	const auto line = message.Read<ChatMessage>();
	if (!mapServerConnectionIds.contains(sender) || message.HasFailed())
		return;

	Log("Handle chat: {} sender: {} receiver: {} message: {}", NameOf(line.channel), line.sender, line.receiver,
		line.message);
	switch (line.channel)
	{
	case ChatChannel::Global:
	case ChatChannel::Party:
	case ChatChannel::Guild:
	case ChatChannel::System:
		// No connection is excepted: the sender's own server gets the line back too.
		Broadcast(MMOMessageTypes::Chat, bytes);
		break;
	case ChatChannel::Whisper:
	{
		// With the sender on server 3 and the receiver on 5, both get the line; with both on 3 it
		// is sent once.
		const ConnectionId sendersServer = ServerOf(line.sender), receiversServer = ServerOf(line.receiver);
		Server()->SendBytes(sendersServer, MMOMessageTypes::Chat, bytes);
		if (receiversServer != sendersServer)
			Server()->SendBytes(receiversServer, MMOMessageTypes::Chat, bytes);
		break;
	}
	// Local lines are not relayed.
	case ChatChannel::Local:
		break;
	}
}

// The reports of a character who warps come over two links and may cross. So the newest Add wins, and only the server
// that sent it can update or remove the character.
void ChatNetworkManager::HandleUpdateMapUserAtServer(ConnectionId sender, NetReader &message)
{
	const auto [type, user] = message.Read<UpdateUserCharacterMessage>();
	if (!mapServerConnectionIds.contains(sender) || message.HasFailed())
		return;

	const auto known = mapUsersById.find(user.id);
	// Worked out before anything is stored. If a character warps from server 1 to 2 and the Add of
	// 2 comes first, 2 is the holder, and a late Remove or Online from 1 matches no branch below.
	const bool isHolder = known != mapUsersById.end() && known->second.server == sender;
	if (type == UpdateType::Add || (type == UpdateType::Online && known == mapUsersById.end()))
	{
		// An Online of an unknown character: its old server's Add and Remove both came after the new server's Add.
		StoreMapUser(user, sender);
		UpdateMapUser(UpdateType::Add, user, sender);
		Log("Add map user: {} by {}", user.userId, sender);
	}
	else if (type == UpdateType::Remove && isHolder)
	{
		RemoveMapUser(user.id);
		Log("Remove map user: {} by {}", user.userId, sender);
	}
	else if (type == UpdateType::Online && isHolder)
	{
		// Stored as well as relayed, so that a map server that joins later is sent the current
		// data.
		StoreMapUser(user, sender);
		UpdateMapUser(type, user, sender);
		Log("Update map user: {} by {}", user.userId, sender);
	}
}

void ChatNetworkManager::StoreMapUser(const UserCharacterData &user, ConnectionId server)
{
	MapUser &stored = mapUsersById[user.id];
	// Compared before the entry is overwritten, as the old name is found only there. On a rename
	// the old name leaves the index and the new one leads to the same id.
	if (stored.data.characterName != user.characterName)
	{
		characterIdsByName.erase(stored.data.characterName);
		characterIdsByName[user.characterName] = user.id;
	}
	stored = {user, server};
}

void ChatNetworkManager::RemoveMapUser(const std::string &characterId)
{
	// The id must be present, since an empty node has no mapped value; both callers see to that.
	// Extracting keeps the data alive for the broadcast after the entry has left the map.
	const auto entry = mapUsersById.extract(characterId);
	const MapUser &user = entry.mapped();
	// The name of a deleted character may have gone to another.
	if (const auto name = characterIdsByName.find(user.data.characterName);
		name != characterIdsByName.end() && name->second == characterId)
		characterIdsByName.erase(name);
	// The holder is left out: it reported the removal itself or is gone.
	UpdateMapUser(UpdateType::Remove, user.data, user.server);
}

ConnectionId ChatNetworkManager::ServerOf(const std::string &characterName) const
{
	const auto name = characterIdsByName.find(characterName);
	// Relies on each indexed id having an entry in mapUsersById, or at() throws. An unknown name
	// gives NoConnection.
	return name == characterIdsByName.end() ? NoConnection : mapUsersById.at(name->second).server;
}

const UserCharacterData *ChatNetworkManager::TryGetMapUser(const std::string &characterId) const
{
	// The pointer survives other insertions but not the removal of this character or Clean, so
	// don't keep it.
	const auto found = mapUsersById.find(characterId);
	return found == mapUsersById.end() ? nullptr : &found->second.data;
}

void ChatNetworkManager::UpdateMapUser(ConnectionId to, UpdateType type, const UserCharacterData &user)
{
	SendToClient(to, MMOMessageTypes::UpdateMapUser, UpdateUserCharacterMessage{type, user});
}

void ChatNetworkManager::UpdateMapUser(UpdateType type, const UserCharacterData &user, ConnectionId except)
{
	// Encoded once; each receiver gets the same bytes.
	NetWriter writer;
	writer.Value(UpdateUserCharacterMessage{type, user});
	Broadcast(MMOMessageTypes::UpdateMapUser, writer.Bytes(), except);
}

void ChatNetworkManager::Broadcast(std::uint16_t messageId, std::span<const std::uint8_t> bytes, ConnectionId except)
{
	for (const ConnectionId connection : mapServerConnectionIds)
		if (connection != except)
			Server()->SendBytes(connection, messageId, bytes);
}

}
