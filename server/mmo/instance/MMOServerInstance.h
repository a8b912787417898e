#pragma once

#include <string>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

class BaseMapInfo;
class NetworkManager;

}

namespace Talvaro::MMO
{

class BaseDatabase;
class CentralNetworkManager;
class ChatNetworkManager;
class LogGUI;
class MapNetworkManager;
class MapSpawnNetworkManager;
class ServerSettings;

// Decides which roles of the cluster a peer runs: any of central, map-spawn, map and chat server. It applies their
// settings when it is created. Once the game data is loaded it opens the database and starts them; when the peer quits
// it stops them and closes the database. Without a role it does nothing. docs/operators.md explains the settings.
//
// There is one per peer; it persists across scenes, and a duplicate destroys itself.
class MMOServerInstance : public Component
{
public:
	// A switch overrides the configuration file's key, which overrides the role's value in the scene. The key is the
	// switch without its dash.
	static constexpr const char *ARG_DATABASE_OPTION_INDEX = "-databaseOptionIndex";
	static constexpr const char *CONFIG_DATABASE_OPTION_INDEX = ARG_DATABASE_OPTION_INDEX + 1;
	static constexpr const char *ARG_CENTRAL_ADDRESS = "-centralAddress";
	static constexpr const char *CONFIG_CENTRAL_ADDRESS = ARG_CENTRAL_ADDRESS + 1;
	static constexpr const char *ARG_CENTRAL_PORT = "-centralPort";
	static constexpr const char *CONFIG_CENTRAL_PORT = ARG_CENTRAL_PORT + 1;
	static constexpr const char *ARG_CENTRAL_MAX_CONNECTIONS = "-centralMaxConnections";
	static constexpr const char *CONFIG_CENTRAL_MAX_CONNECTIONS = ARG_CENTRAL_MAX_CONNECTIONS + 1;
	static constexpr const char *ARG_CENTRAL_MAX_NEWCOMERS = "-centralMaxNewcomers";
	static constexpr const char *CONFIG_CENTRAL_MAX_NEWCOMERS = ARG_CENTRAL_MAX_NEWCOMERS + 1;
	static constexpr const char *ARG_MACHINE_ADDRESS = "-machineAddress";
	static constexpr const char *CONFIG_MACHINE_ADDRESS = ARG_MACHINE_ADDRESS + 1;
	static constexpr const char *ARG_MAP_SPAWN_PORT = "-mapSpawnPort";
	static constexpr const char *CONFIG_MAP_SPAWN_PORT = ARG_MAP_SPAWN_PORT + 1;
	static constexpr const char *ARG_MAP_SPAWN_MAX_CONNECTIONS = "-mapSpawnMaxConnections";
	static constexpr const char *CONFIG_MAP_SPAWN_MAX_CONNECTIONS = ARG_MAP_SPAWN_MAX_CONNECTIONS + 1;
	static constexpr const char *ARG_SPAWN_EXE_PATH = "-spawnExePath";
	static constexpr const char *CONFIG_SPAWN_EXE_PATH = ARG_SPAWN_EXE_PATH + 1;
	static constexpr const char *ARG_NOT_SPAWN_IN_BATCH_MODE = "-notSpawnInBatchMode";
	static constexpr const char *CONFIG_NOT_SPAWN_IN_BATCH_MODE = ARG_NOT_SPAWN_IN_BATCH_MODE + 1;
	static constexpr const char *ARG_SPAWN_START_PORT = "-spawnStartPort";
	static constexpr const char *CONFIG_SPAWN_START_PORT = ARG_SPAWN_START_PORT + 1;
	static constexpr const char *ARG_SPAWN_MAPS = "-spawnMaps";
	static constexpr const char *CONFIG_SPAWN_MAPS = ARG_SPAWN_MAPS + 1;
	static constexpr const char *ARG_SPAWN_MAX_INSTANCES = "-spawnMaxInstances";
	static constexpr const char *CONFIG_SPAWN_MAX_INSTANCES = ARG_SPAWN_MAX_INSTANCES + 1;
	static constexpr const char *ARG_MAP_PORT = "-mapPort";
	static constexpr const char *CONFIG_MAP_PORT = ARG_MAP_PORT + 1;
	static constexpr const char *ARG_MAP_MAX_CONNECTIONS = "-mapMaxConnections";
	static constexpr const char *CONFIG_MAP_MAX_CONNECTIONS = ARG_MAP_MAX_CONNECTIONS + 1;
	static constexpr const char *ARG_MAP_MAX_INSTANCES_OF_ADDRESS = "-mapMaxInstancesOfAddress";
	static constexpr const char *CONFIG_MAP_MAX_INSTANCES_OF_ADDRESS = ARG_MAP_MAX_INSTANCES_OF_ADDRESS + 1;
	static constexpr const char *ARG_MAP_MAX_GROUND = "-mapMaxGround";
	static constexpr const char *CONFIG_MAP_MAX_GROUND = ARG_MAP_MAX_GROUND + 1;
	static constexpr const char *ARG_MAP_ID = "-mapId";
	static constexpr const char *CONFIG_MAP_ID = ARG_MAP_ID + 1;
	static constexpr const char *ARG_INSTANCE_ID = "-instanceId";
	static constexpr const char *CONFIG_INSTANCE_ID = ARG_INSTANCE_ID + 1; // never read
	static constexpr const char *ARG_CHAT_PORT = "-chatPort";
	static constexpr const char *CONFIG_CHAT_PORT = ARG_CHAT_PORT + 1;
	static constexpr const char *ARG_CHAT_MAX_CONNECTIONS = "-chatMaxConnections";
	static constexpr const char *CONFIG_CHAT_MAX_CONNECTIONS = ARG_CHAT_MAX_CONNECTIONS + 1;
	static constexpr const char *ARG_START_CENTRAL_SERVER = "-startCentralServer";
	static constexpr const char *CONFIG_START_CENTRAL_SERVER = ARG_START_CENTRAL_SERVER + 1;
	static constexpr const char *ARG_START_MAP_SPAWN_SERVER = "-startMapSpawnServer";
	static constexpr const char *CONFIG_START_MAP_SPAWN_SERVER = ARG_START_MAP_SPAWN_SERVER + 1;
	static constexpr const char *ARG_START_MAP_SERVER = "-startMapServer";
	static constexpr const char *CONFIG_START_MAP_SERVER = ARG_START_MAP_SERVER + 1;
	static constexpr const char *ARG_START_CHAT_SERVER = "-startChatServer";
	static constexpr const char *CONFIG_START_CHAT_SERVER = ARG_START_CHAT_SERVER + 1;
	static constexpr const char *ARG_TABLE_SCRIPT = "-tableScript";
	// In the file only: every user of a machine can read a command line, and map servers don't inherit it.
	static constexpr const char *CONFIG_CLUSTER_KEY = "clusterKey";
	static constexpr const char *CONFIG_USE_WEB_SOCKET = "useWebSocket";
	static constexpr const char *CONFIG_WEB_SOCKET_SECURE = "webSocketSecure";
	static constexpr const char *CONFIG_WEB_SOCKET_CERTIFICATE_FILE = "webSocketCertificateFile";
	static constexpr const char *CONFIG_WEB_SOCKET_KEY_FILE = "webSocketKeyFile";
	static constexpr const char *CONFIG_WEB_SOCKET_TRUSTED_FILE = "webSocketTrustedFile";

	static void Describe(ClassInfo<MMOServerInstance> &c);

	// The current peer's instance, or null.
	static MMOServerInstance *Singleton();
	// For a server that cannot go on: logs the line as an error and quits the current peer with exit status 1.
	static void Fail(const std::string &line);
	// Whether the command line names a role.
	static bool HasRoleSwitch(const std::vector<std::string> &arguments);

	Ref<CentralNetworkManager> centralNetworkManager;
	Ref<MapSpawnNetworkManager> mapSpawnNetworkManager;
	Ref<MapNetworkManager> mapNetworkManager;
	Ref<ChatNetworkManager> chatNetworkManager;
	bool useWebSocket = false; // for every link of every role
	WebSocketSettings webSocket;
	Ref<BaseDatabase> database;
	std::vector<Ref<BaseDatabase>> databaseOptions;
	std::string configPath = "./config/serverConfig.json";

	// For a scene under development: the values below replace the command line and the file, and no log file is
	// written. Unless it runs a map, the peer also goes on to the home scene.
	bool isEditor = false;
	bool startCentralOnAwake = false, startMapSpawnOnAwake = false, startChatOnAwake = false, startMapOnAwake = false;
	BaseMapInfo *startingMap = nullptr;
	int databaseOptionIndex = 0;

	// Null if there is none.
	BaseDatabase *Database() const;
	bool UseWebSocket() const { return useWebSocket; }
	LogGUI *CacheLogGUI() const;
	bool HasRole() const;
	int ExitStatus() const { return hasFailed ? 1 : 0; }

	// Opens the database and starts the chosen roles. The peer quits if one of these fails.
	void OnGameDataLoaded();
	// Each starts one role with the values that it has.
	void StartCentralServer();
	void StartMapSpawnServer();
	void StartMapServer();
	void StartChatServer();
	// Stops the roles, with a map server's last save, and closes the database. Blocks. Later calls do nothing.
	void Shutdown();

protected:
	void OnCreate() override;
	void OnDestroy() override;

private:
	void ApplyEditorSettings();
	void ApplySettings(const ServerSettings &settings);
	void ChooseRoles(const ServerSettings &settings);
	void SelectDatabase(int index);
	std::string LogFileName() const;
	bool OpenDatabase();
	// Each ends the server and returns false if there is no such map.
	bool SelectSpawningMaps();
	bool SelectStartingMap();
	void StartRole(NetworkManager *role, const char *name);

	std::vector<std::string> spawningMapIds;
	std::string startingMapId, startingInstanceId;
	bool startingCentralServer = false, startingMapSpawnServer = false, startingMapServer = false,
		 startingChatServer = false;
	bool isDatabaseOpen = false;
	bool hasFailed = false;
};

}
