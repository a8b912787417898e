/*
 * Runs both ends of the central server's protocol. On the client side each request method fills a
 * message and sends it through RequestFromServer, which calls back with the answer. On the server
 * side messages go to handlers of this class or to the account and character services, which are
 * created with the message registration and share its tables of sessions and servers. Those tables
 * are pairs or groups that must change together, so a lost connection is removed from all of them,
 * and Clean empties them when the server stops.
 */
#include "server/mmo/central/CentralNetworkManager.h"

#include <algorithm>

#include "character/records/PlayerCharacterData.h"
#include "engine/core/object/Describe.h"
#include "server/mmo/central/AccountService.h"
#include "server/mmo/central/CharacterService.h"
#include "server/mmo/protocol/ClusterContext.h"
#include "server/mmo/protocol/ServerProof.h"

namespace Talvaro::MMO
{

namespace
{

// The fixed fields of a character creation, followed by whatever extensions add.
struct CreateCharacterRequest
{
	RequestCreateCharacterMessage fields;
	NetWriter extra;
};

// The extra bytes come last, so a reader has to take the fixed fields first and then leave the
// rest to its extensions.
void Serialize(NetWriter &writer, CreateCharacterRequest &request)
{
	writer.Value(request.fields);
	writer.Append(request.extra.Bytes());
}

}

// As constinit objects the hooks are ready before any dynamic initialisation, so static objects
// elsewhere can use them whatever their order.
constinit DevExtHook<CentralNetworkManager> CentralNetworkManager::registerServerMessagesHook{"CentralNetworkManager",
																							  "RegisterServerMessages"};
constinit DevExtHook<CentralNetworkManager> CentralNetworkManager::registerClientMessagesHook{"CentralNetworkManager",
																							  "RegisterClientMessages"};
constinit DevExtHook<CentralNetworkManager> CentralNetworkManager::cleanHook{"CentralNetworkManager", "Clean"};
constinit DevExtHook<CentralNetworkManager> CentralNetworkManager::onStartServerHook{"CentralNetworkManager",
																					 "OnStartServer"};
constinit DevExtHook<CentralNetworkManager, ClientEndpoint &> CentralNetworkManager::onStartClientHook{
	"CentralNetworkManager", "OnStartClient"};
constinit DevExtHook<CentralNetworkManager, PlayerCharacterData &, NetWriter &>
	CentralNetworkManager::serializeCreateCharacterExtraHook{"CentralNetworkManager", "SerializeCreateCharacterExtra"};
constinit DevExtHook<CentralNetworkManager, PlayerCharacterData &, NetReader &>
	CentralNetworkManager::deserializeCreateCharacterExtraHook{"CentralNetworkManager",
															   "DeserializeCreateCharacterExtra"};

// AccountService holds registrations to the username and password limits listed here, and there a
// minimum below 1 counts as 1.
void CentralNetworkManager::Describe(ClassInfo<CentralNetworkManager> &c)
{
	c.Base<NetworkManager>();
	c.Fields<&CentralNetworkManager::minUsernameLength, &CentralNetworkManager::maxUsernameLength,
			 &CentralNetworkManager::minPasswordLength, &CentralNetworkManager::minCharacterNameLength,
			 &CentralNetworkManager::maxCharacterNameLength, &CentralNetworkManager::maxNewcomers,
			 &CentralNetworkManager::writeLog>();
}

// Defined here because destroying the owned services needs their complete types, which this file
// includes.
CentralNetworkManager::CentralNetworkManager() = default;
CentralNetworkManager::~CentralNetworkManager() = default;

// --- client

template <class Response, class Request>
std::uint32_t CentralNetworkManager::RequestFromServer(std::uint16_t messageId, const Request &request,
													   ResponseCallback<Response> callback)
{
	// Replaced by one that does nothing, so that later code can call it without a test.
	if (!callback)
		callback = [](AckResponseCode, const Response &) {};
	if (Client())
		return Client()->Request<Response>(messageId, request, std::move(callback));
	// Without a client the failure is posted instead of called here, so the callback does not run
	// before the caller has its return value. It arrives as a timeout with a default response, and
	// the ack id is 0.
	App().Post([callback = std::move(callback)] { callback(AckResponseCode::Timeout, Response{}); });
	return 0;
}

std::uint32_t CentralNetworkManager::RequestUserLogin(const std::string &username, const std::string &password,
													  ResponseCallback<ResponseUserLoginMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestUserLogin, RequestUserLoginMessage{username, password},
							 std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestUserRegister(const std::string &username, const std::string &password,
														 ResponseCallback<ResponseUserRegisterMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestUserRegister, RequestUserRegisterMessage{username, password},
							 std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestUserLogout(ResponseCallback<EmptyMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestUserLogout, EmptyMessage{}, std::move(callback));
}

std::uint32_t
CentralNetworkManager::RequestValidateAccessToken(const std::string &userId, const std::string &accessToken,
												  ResponseCallback<ResponseValidateAccessTokenMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestValidateAccessToken,
							 RequestValidateAccessTokenMessage{userId, accessToken}, std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestCharacters(ResponseCallback<ResponseCharactersMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestCharacters, RequestCharactersMessage{}, std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestCreateCharacter(PlayerCharacterData &characterData,
															ResponseCallback<ResponseCreateCharacterMessage> callback)
{
	CreateCharacterRequest request{
		{characterData.characterName, characterData.entityId, characterData.dataId, characterData.factionId}, {}};
	// Must run before the request is sent, since it fills the extra bytes. Extensions on the
	// server have to read them in the order in which they are written here.
	serializeCreateCharacterExtraHook(*this, characterData, request.extra);
	return RequestFromServer(MMOMessageTypes::RequestCreateCharacter, request, std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestDeleteCharacter(const std::string &characterId,
															ResponseCallback<ResponseDeleteCharacterMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestDeleteCharacter, RequestDeleteCharacterMessage{characterId},
							 std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestSelectCharacter(const std::string &characterId,
															ResponseCallback<ResponseSelectCharacterMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestSelectCharacter, RequestSelectCharacterMessage{characterId},
							 std::move(callback));
}

std::uint32_t
CentralNetworkManager::RequestAppServerRegister(const CentralServerPeerInfo &peerInfo,
												ResponseCallback<ResponseAppServerRegisterMessage> callback)
{
	// The proof wraps the peer info in the message that HandleRequestAppServerRegister tests with
	// IsProvenServer.
	return RequestFromServer(MMOMessageTypes::RequestAppServerRegister, MakeServerProof(App(), peerInfo),
							 std::move(callback));
}

std::uint32_t CentralNetworkManager::RequestAppServerAddress(CentralServerPeerType peerType, const std::string &extra,
															 ResponseCallback<ResponseAppServerAddressMessage> callback)
{
	return RequestFromServer(MMOMessageTypes::RequestAppServerAddress, RequestAppServerAddressMessage{peerType, extra},
							 std::move(callback));
}

// --- server

BaseDatabase *CentralNetworkManager::Database() const
{
	// Looked up at each call and owned by the context, so callers must not delete it.
	return App().Get<ClusterContext>().database;
}

// Asks each map and instance server's set in turn, so the cost grows with the number of servers
// and not of users.
bool CentralNetworkManager::MapContainsUser(const std::string &userId) const
{
	return std::ranges::any_of(mapUserIds, [&](const auto &entry) { return entry.second.contains(userId); });
}

// Keeps the two user maps in step. The extracted node keeps the user id alive for the second
// removal, and a connection without a session changes nothing.
void CentralNetworkManager::RemoveUserPeer(ConnectionId connection)
{
	if (const auto session = userPeers.extract(connection))
		userPeersByUserId.erase(session.mapped().userId);
}

// --- start and stop

void CentralNetworkManager::RegisterServerMessages()
{
	registerServerMessagesHook(*this);
	NetworkManager::RegisterServerMessages();
	RegisterServerMessage(MMOMessageTypes::RequestAppServerRegister,
						  &CentralNetworkManager::HandleRequestAppServerRegister);
	RegisterServerMessage(MMOMessageTypes::RequestAppServerAddress,
						  &CentralNetworkManager::HandleRequestAppServerAddress);
	RegisterServerMessage(MMOMessageTypes::RequestSpawnMap, &CentralNetworkManager::HandleRequestSpawnMap);
	RegisterServerMessage(MMOMessageTypes::UpdateMapUser, &CentralNetworkManager::HandleUpdateMapUser);
	// The endpoint takes a response only from the connection that was asked.
	Server()->HandleResponses(MMOMessageTypes::ResponseSpawnMap);
	// The account service registers its own messages in its constructor, so the server endpoint
	// must exist by now.
	accounts = std::make_unique<AccountService>(*this);
	characters = std::make_unique<CharacterService>(*this);
}

void CentralNetworkManager::RegisterClientMessages()
{
	using namespace MMOMessageTypes;
	registerClientMessagesHook(*this);
	NetworkManager::RegisterClientMessages();
	// Every response type that a request method of this class waits for must be listed here. A new
	// request needs its response added.
	for (const std::uint16_t response :
		 {ResponseAppServerRegister, ResponseAppServerAddress, ResponseUserLogin, ResponseUserRegister,
		  ResponseUserLogout, ResponseCharacters, ResponseCreateCharacter, ResponseDeleteCharacter,
		  ResponseSelectCharacter, ResponseValidateAccessToken})
		Client()->HandleResponses(response);
}

// The connection may have been a server, a user or neither, so both removals are tried. The stored
// token is left as it is, unlike at logout, so a user can come back with it.
void CentralNetworkManager::OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info)
{
	NetworkManager::OnPeerDisconnected(connection, info);
	RemoveAppServer(connection);
	RemoveUserPeer(connection);
}

// Users with a session and registered servers are members. The services are tested for null
// because they do not exist before the messages are registered or after the server stops.
ClientStanding CentralNetworkManager::StandingOf(ConnectionId connection) const
{
	const bool isKnown = userPeers.contains(connection) || mapUserIds.contains(connection) ||
						 mapSpawnServerPeers.contains(connection) || chatServerPeers.contains(connection);
	return isKnown                                      ? ClientStanding::Member
		   : accounts && accounts->IsAsking(connection) ? ClientStanding::Arriving
														: ClientStanding::Anonymous;
}

void CentralNetworkManager::OnClientConnected()
{
	NetworkManager::OnClientConnected();
	// Comes after the base class has done its part, so listeners find the manager already updated.
	onClientConnected();
}

void CentralNetworkManager::OnClientDisconnected(const DisconnectInfo &info)
{
	NetworkManager::OnClientDisconnected(info);
	onClientDisconnected(info);
}

void CentralNetworkManager::OnStartServer()
{
	onStartServerHook(*this);
	NetworkManager::OnStartServer();
}

void CentralNetworkManager::OnStartClient(ClientEndpoint &endpoint)
{
	onStartClientHook(*this, endpoint);
	NetworkManager::OnStartClient(endpoint);
}

void CentralNetworkManager::OnStopServer()
{
	// Must come first: the coroutines run in the services and use their members after each wait,
	// so the services cannot be destroyed before them.
	StopRoutines(); // those of the services
	accounts = nullptr;
	characters = nullptr;
	Clean();
	NetworkManager::OnStopServer();
}

void CentralNetworkManager::OnStopClient()
{
	// If this manager is also a server, the tables are still in use, and OnStopServer clears them
	// instead.
	if (!IsServer())
		Clean();
	NetworkManager::OnStopClient();
}

void CentralNetworkManager::Clean()
{
	// Extensions are called while the tables are still filled, so they can look things up for the
	// last time.
	cleanHook(*this);
	mapSpawnServerPeers.clear();
	mapServerPeers.clear();
	mapServerPeersBySceneName.clear();
	instanceMapServerPeers.clear();
	instanceMapServerPeersByInstanceId.clear();
	chatServerPeers.clear();
	userPeers.clear();
	userPeersByUserId.clear();
	mapUserIds.clear();
	// Answers to spawn requests that arrive after this find no entry and are not passed on.
	requestSpawnMapHandlers.clear();
	serversAwaitingChat.clear();
}

}
