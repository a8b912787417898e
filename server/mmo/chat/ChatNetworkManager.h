#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>

#include "core/util/DevExtUtils.h"
#include "engine/core/text/Log.h"
#include "server/mmo/protocol/CentralAppServerRegister.h"
#include "server/mmo/protocol/Ports.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// The chat server: it relays chat lines, online characters and changes of parties and guilds between the map servers,
// and stores nothing. A map server uses the same class as its client.
class ChatNetworkManager : public NetworkManager, public AppServer
{
public:
	using UpdateType = UpdateUserCharacterMessage::UpdateType;

	static void Describe(ClassInfo<ChatNetworkManager> &c);
	static DevExtHook<ChatNetworkManager> onInitCentralAppServerRegisterHook, registerServerMessagesHook,
		registerClientMessagesHook, cleanHook, onStartServerHook;
	static DevExtHook<ChatNetworkManager, ClientEndpoint &> onStartClientHook;

	bool writeLog = false; // a line for every chat line, whispers included, and for every report of a character

	// --- Client.
	// Connects and sends the proof. A lost or refused link is tried again every 5 s, until StopLink.
	using NetworkManager::StartClient;
	void StartClient(MapNetworkManager &mapServer, const std::string &address, int port);
	void StopLink();

	// --- Server.
	CentralAppServerRegister &CentralLink();
	// Null if no map server has reported this character.
	const UserCharacterData *TryGetMapUser(const std::string &characterId) const;
	int MapUserCount() const { return static_cast<int>(mapUsersById.size()); }
	int MapServerCount() const { return static_cast<int>(mapServerConnectionIds.size()); }
	void UpdateMapUser(ConnectionId to, UpdateType type, const UserCharacterData &user);
	void UpdateMapUser(UpdateType type, const UserCharacterData &user, ConnectionId except);

	int AppPort() const override { return Port(); }
	std::string AppExtra() const override { return LoopbackId(); }
	CentralServerPeerType PeerType() const override { return CentralServerPeerType::Chat; }

protected:
	void OnCreate() override;
	void UpdateNetwork() override;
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
	struct MapUser
	{
		UserCharacterData data;
		ConnectionId server;
	};

	template <class Message>
	void PassToMapServer(std::uint16_t messageId, void (MapNetworkManager::*handler)(const Message &));

	void HandleProofAtServer(ConnectionId sender, NetReader &message);
	void HandleChatAtServer(ConnectionId sender, NetReader &message);
	void HandleUpdateMapUserAtServer(ConnectionId sender, NetReader &message);
	void StoreMapUser(const UserCharacterData &user, ConnectionId server);
	void RemoveMapUser(const std::string &characterId);
	ConnectionId ServerOf(const std::string &characterName) const;
	void Broadcast(std::uint16_t messageId, std::span<const std::uint8_t> bytes, ConnectionId except = NoConnection);

	template <class... Args> void Log(fmt::format_string<Args...> format, Args &&...args) const
	{
		if (writeLog)
			LogInfo("[ChatNetworkManager] {}", fmt::format(format, std::forward<Args>(args)...));
	}

	// Client.
	MapNetworkManager *mapNetworkManager = nullptr;
	std::optional<double> reconnectTime;

	// Server.
	std::unique_ptr<CentralAppServerRegister> centralLink;
	std::set<ConnectionId> mapServerConnectionIds;                   // those that have sent a valid proof
	std::unordered_map<std::string, MapUser> mapUsersById;           // by character id
	std::unordered_map<std::string, std::string> characterIdsByName; // for whispers
};

}
