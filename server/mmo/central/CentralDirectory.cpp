// The central server's directory of servers and its relay of spawn requests.
#include "server/mmo/central/CentralNetworkManager.h"

#include <iterator>

#include "engine/core/object/EnumNames.h"
#include "server/database/sql/BaseDatabase.h"
#include "server/mmo/protocol/ServerProof.h"
#include "session/social/SocialMessages.h"

namespace Talvaro::MMO
{

namespace
{

// In messages, for a request by which anybody can guess at the key or add a line to the log: two a second.
constexpr int anonymousRequestCost = 300;

// A stranger's text must neither fill the log nor forge a line of it.
std::string ShortenedForLog(const std::string &text)
{
	// Without a line break find_first_of returns the largest possible value, so the limit of 64
	// applies. "Map01\nfake" becomes "Map01".
	constexpr std::size_t maxLength = 64;
	return text.substr(0, std::min(maxLength, text.find_first_of("\r\n")));
}

}

// --- registration

void CentralNetworkManager::HandleRequestAppServerRegister(ConnectionId sender, NetReader &message)
{
	// The fields must be read in the order in which they were written. A message that cannot be
	// read in full gets no answer.
	const auto header = message.Read<BaseAckMessage>();
	auto request = message.Read<RequestAppServerRegisterMessage>();
	if (message.HasFailed())
		return;

	ResponseAppServerRegisterMessage response;
	// Overwrites whatever connection id the message carried, so that a server can only register
	// the connection it speaks from.
	request.peerInfo.connectionId = sender;
	if (IsProvenServer(*Server(), sender, request))
	{
		// Only a sender that has proven itself gets here. The limits stay lifted even if
		// AddAppServer then refuses the map.
		Server()->LiftLimits(sender);
		response.error = AddAppServer(request.peerInfo);
	}
	else
	{
		response.error = ResponseAppServerRegisterMessage::Error::InvalidHash;
		Log<LogLevel::Warning>("Register Server Failed: [{}] [{}]", sender, NameOf(response.error));
		Server()->Charge(sender, anonymousRequestCost);
	}
	Answer(*Server(), sender, MMOMessageTypes::ResponseAppServerRegister, header.ackId, response);
}

// Files the server under its type. For map and instance servers, extra is the id that must be
// unique: the scene name for the former and the instance id for the latter.
ResponseAppServerRegisterMessage::Error CentralNetworkManager::AddAppServer(const CentralServerPeerInfo &peer)
{
	using Error = ResponseAppServerRegisterMessage::Error;
	const ConnectionId connection = peer.connectionId;
	switch (peer.peerType)
	{
	case CentralServerPeerType::MapSpawnServer:
		// Assignment rather than insertion, so a repeated registration refreshes the entry.
		mapSpawnServerPeers[connection] = peer;
		Log("Register Map Spawn Server: [{}]", connection);
		break;
	case CentralServerPeerType::MapServer:
		if (!AddMapServer(peer, mapServerPeers, mapServerPeersBySceneName))
		{
			Log("Register Map Server Failed: [{}] [{}] [{}]", connection, peer.extra, NameOf(Error::MapAlreadyExisted));
			return Error::MapAlreadyExisted;
		}
		Log("Register Map Server: [{}] [{}]", connection, peer.extra);
		break;
	case CentralServerPeerType::InstanceMapServer:
		if (!AddMapServer(peer, instanceMapServerPeers, instanceMapServerPeersByInstanceId))
		{
			Log("Register Instance Map Server Failed: [{}] [{}] [{}]", connection, peer.extra,
				NameOf(Error::EventAlreadyExisted));
			return Error::EventAlreadyExisted;
		}
		Log("Register Instance Map Server: [{}] [{}]", connection, peer.extra);
		break;
	case CentralServerPeerType::Chat:
		AddChatServer(peer);
		Log("Register Chat Server: [{}]", connection);
		break;
	}
	return Error::None;
}

// Returns false only if another connection holds the id. That is tested before the earlier
// registration is removed, so a refused server keeps the map it had.
bool CentralNetworkManager::AddMapServer(const CentralServerPeerInfo &peer, ServersByConnection &servers,
										 ServersById &serversById)
{
	// A server whose request timed out asks again, although it may have been accepted.
	if (const auto holder = serversById.find(peer.extra); holder != serversById.end())
		return holder->second.connectionId == peer.connectionId;
	// One connection serves one map: an earlier id would otherwise stay taken for good.
	if (mapUserIds.contains(peer.connectionId))
		RemoveAppServer(peer.connectionId);

	// Comes before the newcomer enters the tables, or it would be introduced to itself.
	BroadcastAppServers(peer);
	serversById[peer.extra] = peer;
	servers[peer.connectionId] = peer;
	// The empty set also marks the connection as a registered map or instance server.
	// HandleUpdateMapUser, HandleRequestSpawnMap and StandingOf rely on that.
	mapUserIds[peer.connectionId] = {};
	return true;
}

// Instances keep trying the address that they have, so only those without one are told.
void CentralNetworkManager::AddChatServer(const CentralServerPeerInfo &peer)
{
	chatServerPeers[peer.connectionId] = peer;
	for (const auto &[connection, server] : mapServerPeers)
		SendAddressNotice(connection, peer);
	// The exchange empties the waiting list as it is taken. Map servers in it are skipped, as the
	// loop above has told them already.
	for (const ConnectionId connection : std::exchange(serversAwaitingChat, {}))
		if (instanceMapServerPeers.contains(connection))
			SendAddressNotice(connection, peer);
}

// Runs for every lost connection, whatever it was, and for a server that changes its map. Each
// step does nothing if the connection is not in its table.
void CentralNetworkManager::RemoveAppServer(ConnectionId connection)
{
	mapSpawnServerPeers.erase(connection);
	chatServerPeers.erase(connection);
	// Taken out before the loop, so the notices go only to the others, while the extracted node
	// keeps the data that they carry.
	if (const auto server = mapServerPeers.extract(connection))
	{
		mapServerPeersBySceneName.erase(server.mapped().extra);
		for (const ServersByConnection *others : {&mapServerPeers, &instanceMapServerPeers})
			for (const auto &[other, peer] : *others)
				SendAddressNotice(other, server.mapped(), ResponseAppServerAddressMessage::Error::ServerNotFound);
	}
	if (const auto server = instanceMapServerPeers.extract(connection))
		instanceMapServerPeersByInstanceId.erase(server.mapped().extra);
	// The users of this server go with it, so they no longer count as being on a map and can log
	// in again.
	mapUserIds.erase(connection);
	serversAwaitingChat.erase(connection);
}

void CentralNetworkManager::BroadcastAppServers(const CentralServerPeerInfo &newcomer)
{
	const auto introduceTo = [&](const ServersByConnection &servers)
	{
		for (const auto &[connection, server] : servers)
		{
			SendAddressNotice(newcomer.connectionId, server);
			SendAddressNotice(connection, newcomer);
		}
	};
	introduceTo(mapServerPeers);
	// Instances need the way back to a map that has moved to another port, but nothing of each other.
	if (newcomer.peerType == CentralServerPeerType::MapServer)
		introduceTo(instanceMapServerPeers);
	// Without a chat server the newcomer is remembered, and AddChatServer sends it the address
	// later.
	if (chatServerPeers.empty())
		serversAwaitingChat.insert(newcomer.connectionId);
	else
		SendAddressNotice(newcomer.connectionId, chatServerPeers.begin()->second);
}

// Uses the message of an address answer, but with ack id 0, because nobody asked for it.
void CentralNetworkManager::SendAddressNotice(ConnectionId to, const CentralServerPeerInfo &peer,
											  ResponseAppServerAddressMessage::Error error)
{
	Answer(*Server(), to, MMOMessageTypes::ResponseAppServerAddress, 0,
		   ResponseAppServerAddressMessage{.error = error, .peerInfo = peer});
}

// --- look-ups and reports

void CentralNetworkManager::HandleRequestAppServerAddress(ConnectionId sender, NetReader &message)
{
	const auto header = message.Read<BaseAckMessage>();
	const auto request = message.Read<RequestAppServerAddressMessage>();
	// Charged before the look-up, so a request costs the same whether or not a server is found. A
	// sender over its limit gets no answer at all.
	if (message.HasFailed() || !Server()->Charge(sender, anonymousRequestCost))
		return;

	constexpr auto notFound = ResponseAppServerAddressMessage::Error::ServerNotFound;
	ResponseAppServerAddressMessage response;
	// For types where one server is as good as another: the first in the table is given, and the
	// extra field is ignored.
	const auto answerWithFirst = [&](const ServersByConnection &servers, std::string_view kind)
	{
		if (servers.empty())
		{
			response.error = notFound;
			return Log<LogLevel::Warning>("Request {} Address: [{}] [{}]", kind, sender, NameOf(notFound));
		}
		response.peerInfo = servers.begin()->second;
		Log<LogLevel::Warning>("Request {} Address: [{}]", kind, sender);
	};
	if (request.peerType == CentralServerPeerType::Chat)
		answerWithFirst(chatServerPeers, "Chat");
	else if (request.peerType == CentralServerPeerType::MapSpawnServer)
		answerWithFirst(mapSpawnServerPeers, "Map Spawn");
	else if (request.peerType == CentralServerPeerType::MapServer)
	{
		if (const auto found = mapServerPeersBySceneName.find(request.extra); found != mapServerPeersBySceneName.end())
			response.peerInfo = found->second;
		else
		{
			response.error = notFound;
			// The sender need not have proven itself, so its text is shortened, unlike the names
			// of registered servers above.
			Log<LogLevel::Warning>("Request Map Address: [{}] [{}] [{}]", sender, ShortenedForLog(request.extra),
								   NameOf(notFound));
		}
	}
	Answer(*Server(), sender, MMOMessageTypes::ResponseAppServerAddress, header.ackId, response);
}

// Keeps the list of users on each map server, which MapContainsUser searches at login. Updates
// from a connection that is not a registered map or instance server are dropped.
void CentralNetworkManager::HandleUpdateMapUser(ConnectionId sender, NetReader &message)
{
	using Type = UpdateUserCharacterMessage::UpdateType;
	const auto users = mapUserIds.find(sender);
	const auto update = message.Read<UpdateUserCharacterMessage>();
	if (users == mapUserIds.end() || message.HasFailed())
		return;

	const std::string &userId = update.data.userId;
	if (update.type == Type::Remove)
	{
		users->second.erase(userId);
		Log("Remove map user: {} by {}", userId, sender);
	}
	else if (update.type == Type::Add && users->second.insert(userId).second)
		Log("Add map user: {} by {}", userId, sender);
}

// Tells every map and instance server, as it is not recorded here which of them know the party or
// guild. One message serves for both, with only its id changed.
void CentralNetworkManager::RemoveFromGroups(const std::string &characterId, const CharacterGroups &groups)
{
	UpdateSocialMemberMessage removal{.type = UpdateSocialMemberMessage::UpdateType::Remove,
									  .data = {.id = characterId}};
	for (const auto &[server, users] : mapUserIds)
	{
		removal.id = groups.partyId;
		Server()->Send(server, MMOMessageTypes::UpdatePartyMember, removal);
		removal.id = groups.guildId;
		Server()->Send(server, MMOMessageTypes::UpdateGuildMember, removal);
	}
}

// --- spawn requests

std::uint32_t CentralNetworkManager::RequestSpawnMap(ConnectionId connection, const std::string &mapId,
													 const std::string &instanceId,
													 ResponseCallback<ResponseSpawnMapMessage> callback)
{
	return RequestSpawnMap(connection, {mapId, instanceId}, std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestSpawnMap(ConnectionId connection, const RequestSpawnMapMessage &request,
													 ResponseCallback<ResponseSpawnMapMessage> callback)
{
	return Server()->Request<ResponseSpawnMapMessage>(connection, MMOMessageTypes::RequestSpawnMap, request,
													  std::move(callback));
}

// Passes the request on to a spawn server and the answer back to the sender, whose own ack id must
// be restored on the way.
void CentralNetworkManager::HandleRequestSpawnMap(ConnectionId sender, NetReader &message)
{
	using Error = ResponseSpawnMapMessage::Error;
	const auto header = message.Read<BaseAckMessage>();
	const auto request = message.Read<RequestSpawnMapMessage>();
	if (message.HasFailed())
		return;

	const auto refuse = [&](Error error)
	{ Answer(*Server(), sender, MMOMessageTypes::ResponseSpawnMap, header.ackId, ResponseSpawnMapMessage{error}); };
	// Only registered map and instance servers may have maps spawned.
	if (!mapUserIds.contains(sender))
		return refuse(Error::Unauthorized);
	if (!IsValidInstanceId(request.instanceId))
		return refuse(Error::CannotExecute);
	if (mapSpawnServerPeers.empty())
		return refuse(Error::NotReady);

	// The table is not empty here, so there is a server to choose. The entries have no index,
	// hence the steps from the beginning.
	const int choice = App().random.Range(0, static_cast<int>(mapSpawnServerPeers.size()));
	// The callback needs the ack id, which is known only once the request has been made, so both
	// share a place that is filled afterwards.
	const auto ackId = std::make_shared<std::uint32_t>();
	*ackId = RequestSpawnMap(std::next(mapSpawnServerPeers.begin(), choice)->first, request,
							 [this, ackId](AckResponseCode code, const ResponseSpawnMapMessage &response)
							 { OnRequestSpawnMap(*ackId, code, response); });
	// If the sender asked with ack id 7 and the spawn server is asked with 42, entry 42 holds the
	// sender and 7. The answer to 42 then goes back as 7.
	requestSpawnMapHandlers[*ackId] = {sender, header.ackId};
}

void CentralNetworkManager::OnRequestSpawnMap(std::uint32_t ackId, AckResponseCode code,
											  const ResponseSpawnMapMessage &response)
{
	// Extracted before the code is examined, so a timeout does not leave the entry behind.
	const auto entry = requestSpawnMapHandlers.extract(ackId);
	// The instance may have started all the same, so a timeout is left to the requester's own.
	if (code == AckResponseCode::Timeout)
		return;
	Log("Spawn Map Ack Id: {}  Status: {} Error: {}", ackId, NameOf(code), NameOf(response.error));
	// The entry is missing if Clean has emptied the table meanwhile, and then nobody is left to
	// answer.
	if (entry)
		Server()->Respond(entry.mapped().connection, MMOMessageTypes::ResponseSpawnMap, entry.mapped().ackId, code,
						  response);
}

}
