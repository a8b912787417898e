#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "core/util/DevExtUtils.h"
#include "engine/core/object/Event.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/NetworkManager.h"
#include "server/mmo/protocol/ClusterMessages.h"

namespace Talvaro::MMO
{

class AccountService;
class BaseDatabase;
class CharacterService;
struct CharacterGroups;

// The central server: the directory of the cluster's servers and of who is logged in. On a player's device the same
// class is the connection to it, through which they log in and choose a character.
class CentralNetworkManager : public NetworkManager
{
public:
	static void Describe(ClassInfo<CentralNetworkManager> &c);
	static DevExtHook<CentralNetworkManager> registerServerMessagesHook, registerClientMessagesHook, cleanHook,
		onStartServerHook;
	static DevExtHook<CentralNetworkManager, ClientEndpoint &> onStartClientHook;
	// What follows the fields of a request to create a character.
	static DevExtHook<CentralNetworkManager, PlayerCharacterData &, NetWriter &> serializeCreateCharacterExtraHook;
	static DevExtHook<CentralNetworkManager, PlayerCharacterData &, NetReader &> deserializeCreateCharacterExtraHook;

	CentralNetworkManager();
	~CentralNetworkManager() override;

	// In UTF-16 code units.
	int minUsernameLength = 2;
	int maxUsernameLength = 24;
	int minPasswordLength = 2;
	int minCharacterNameLength = 2;
	int maxCharacterNameLength = 16;
	// Accounts, and as many characters, that an address can make at once. After that, one an hour. 0: no limit.
	int maxNewcomers = 0;
	bool writeLog = true; // a line for each registration and for each user who enters or leaves a map

	// --- Client. A request returns its ack id and calls back exactly once, in a later frame; without a connection,
	// with Timeout.
	Event<> onClientConnected;
	Event<const DisconnectInfo &> onClientDisconnected;

	std::uint32_t RequestUserLogin(const std::string &username, const std::string &password,
								   ResponseCallback<ResponseUserLoginMessage> callback);
	std::uint32_t RequestUserRegister(const std::string &username, const std::string &password,
									  ResponseCallback<ResponseUserRegisterMessage> callback);
	std::uint32_t RequestUserLogout(ResponseCallback<EmptyMessage> callback);
	std::uint32_t RequestValidateAccessToken(const std::string &userId, const std::string &accessToken,
											 ResponseCallback<ResponseValidateAccessTokenMessage> callback);
	std::uint32_t RequestCharacters(ResponseCallback<ResponseCharactersMessage> callback);
	std::uint32_t RequestCreateCharacter(PlayerCharacterData &characterData,
										 ResponseCallback<ResponseCreateCharacterMessage> callback);
	std::uint32_t RequestDeleteCharacter(const std::string &characterId,
										 ResponseCallback<ResponseDeleteCharacterMessage> callback);
	std::uint32_t RequestSelectCharacter(const std::string &characterId,
										 ResponseCallback<ResponseSelectCharacterMessage> callback);
	std::uint32_t RequestAppServerRegister(const CentralServerPeerInfo &peerInfo,
										   ResponseCallback<ResponseAppServerRegisterMessage> callback);
	std::uint32_t RequestAppServerAddress(CentralServerPeerType peerType, const std::string &extra,
										  ResponseCallback<ResponseAppServerAddressMessage> callback);

	// --- Server. The tables of servers are ordered by connection, which puts the oldest first.
	using ServersByConnection = std::map<ConnectionId, CentralServerPeerInfo>;
	using ServersById = std::unordered_map<std::string, CentralServerPeerInfo>;
	ServersByConnection mapSpawnServerPeers, mapServerPeers, instanceMapServerPeers, chatServerPeers;
	ServersById mapServerPeersBySceneName; // by map id
	ServersById instanceMapServerPeersByInstanceId;
	std::unordered_map<ConnectionId, CentralUserPeerInfo> userPeers;
	std::unordered_map<std::string, CentralUserPeerInfo> userPeersByUserId;

	// The process's database; null if it has none.
	BaseDatabase *Database() const;
	// Whether a map or instance map server has reported this user.
	bool MapContainsUser(const std::string &userId) const;
	// Tells the map servers that a deleted character has left its groups.
	void RemoveFromGroups(const std::string &characterId, const CharacterGroups &groups);
	// Ends the session of this connection, if it has one. The stored access token stays.
	void RemoveUserPeer(ConnectionId connection);

	// Asks the map-spawn server on this connection to start an instance.
	std::uint32_t RequestSpawnMap(ConnectionId connection, const std::string &mapId, const std::string &instanceId,
								  ResponseCallback<ResponseSpawnMapMessage> callback);
	std::uint32_t RequestSpawnMap(ConnectionId connection, const RequestSpawnMapMessage &request,
								  ResponseCallback<ResponseSpawnMapMessage> callback);

protected:
	void RegisterServerMessages() override;
	void RegisterClientMessages() override;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override;
	ClientStanding StandingOf(ConnectionId connection) const override;
	void OnClientConnected() override;
	void OnClientDisconnected(const DisconnectInfo &info) override;
	void OnStartServer() override;
	void OnStartClient(ClientEndpoint &endpoint) override;
	void OnStopServer() override;
	void OnStopClient() override;
	virtual void Clean();

private:
	struct SpawnRequester
	{
		ConnectionId connection;
		std::uint32_t ackId;
	};

	template <class Response, class Request>
	std::uint32_t RequestFromServer(std::uint16_t messageId, const Request &request,
									ResponseCallback<Response> callback);

	void HandleRequestAppServerRegister(ConnectionId sender, NetReader &message);
	void HandleRequestAppServerAddress(ConnectionId sender, NetReader &message);
	void HandleUpdateMapUser(ConnectionId sender, NetReader &message);
	void HandleRequestSpawnMap(ConnectionId sender, NetReader &message);
	void OnRequestSpawnMap(std::uint32_t ackId, AckResponseCode code, const ResponseSpawnMapMessage &response);

	ResponseAppServerRegisterMessage::Error AddAppServer(const CentralServerPeerInfo &peer);
	bool AddMapServer(const CentralServerPeerInfo &peer, ServersByConnection &servers, ServersById &serversById);
	void AddChatServer(const CentralServerPeerInfo &peer);
	void RemoveAppServer(ConnectionId connection);
	void BroadcastAppServers(const CentralServerPeerInfo &newcomer);
	void SendAddressNotice(ConnectionId to, const CentralServerPeerInfo &peer,
						   ResponseAppServerAddressMessage::Error error = {});

	// What strangers can cause is a warning: the log holds only so many of one kind.
	template <LogLevel level = LogLevel::Info, class... Args>
	void Log(fmt::format_string<Args...> format, Args &&...args) const
	{
		if (writeLog)
			WriteLog(level, "[CentralNetworkManager] " + fmt::format(format, std::forward<Args>(args)...));
	}

	// While the server runs.
	std::unique_ptr<AccountService> accounts;
	std::unique_ptr<CharacterService> characters;

	// Has an entry for each registered map and instance map server.
	std::unordered_map<ConnectionId, std::unordered_set<std::string>> mapUserIds;
	std::unordered_map<std::uint32_t, SpawnRequester> requestSpawnMapHandlers; // by the forwarded request's ack id
	std::unordered_set<ConnectionId> serversAwaitingChat; // registered while there was no chat server
};

}
