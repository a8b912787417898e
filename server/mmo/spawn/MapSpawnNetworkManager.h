#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/util/DevExtUtils.h"
#include "engine/net/transport/NetworkManager.h"
#include "server/mmo/protocol/CentralAppServerRegister.h"
#include "server/mmo/spawn/MapLauncher.h"

namespace Talvaro
{

class BaseMapInfo;

}

namespace Talvaro::MMO
{

// The map-spawn server: it supervises the map servers of one machine. Once registered with the central server it keeps
// one running for each of its maps, and starts one for an instance on request. They end when it stops.
class MapSpawnNetworkManager : public NetworkManager, public AppServer
{
public:
	// A map server that ends within MIN_UPTIME seconds of its start waits RESTART_DELAY seconds for the next.
	static constexpr double MIN_UPTIME = 10.0, RESTART_DELAY = 5.0;

	struct SpawnRequest
	{
		std::uint32_t ackId = 0;
		std::string instanceId;
	};

	static void Describe(ClassInfo<MapSpawnNetworkManager> &c);
	static inline DevExtHook<MapSpawnNetworkManager> onInitCentralAppServerRegisterHook{
		"MapSpawnNetworkManager", "OnInitCentralAppServerRegister"},
		onStartServerHook{"MapSpawnNetworkManager", "OnStartServer"}, cleanHook{"MapSpawnNetworkManager", "Clean"};
	static inline DevExtHook<MapSpawnNetworkManager, ClientEndpoint &> onStartClientHook{"MapSpawnNetworkManager",
																						 "OnStartClient"};

	std::string exePath = "./Build.exe"; // empty: this program
	bool notSpawnInBatchMode = false;    // lets map servers open a window
	int startPort = 8000;
	std::vector<BaseMapInfo *> spawningMaps; // empty: all maps
	int maxInstances = 0;                    // running at once; further requests are answered NotReady. 0: no limit
	// These apply while the server instance's isEditor is set.
	bool isOverrideExePath = false;
	std::string overrideExePath = "./Build.exe";
	bool editorNotSpawnInBatchMode = false;
	std::shared_ptr<MapLauncher> launcher; // unset: child processes

	const std::string &ExePath() const;
	bool NotSpawnInBatchMode() const;
	int SpawningPort() const { return spawningPort; } // the port handed out last
	CentralAppServerRegister &CentralLink();

	// Starts one map server on a free port, and answers the request if there is one.
	void SpawnMap(const std::string &mapId, bool autoRestart, const std::optional<SpawnRequest> &request = {});
	// Queues an action for the late update of a frame in which this server is registered. Other threads go through
	// Application::Post.
	void ExecuteOnMainThread(std::function<void()> action);

	int AppPort() const override { return Port(); }
	CentralServerPeerType PeerType() const override { return CentralServerPeerType::MapSpawnServer; }

protected:
	// Asks all map servers to end and forgets them.
	virtual void Clean();

	void OnCreate() override;
	void OnStartServer() override;
	void OnStopServer() override;
	void OnStartClient(ClientEndpoint &endpoint) override;
	void OnStopClient() override;
	void OnLateUpdate() override;
	void OnDestroy() override;

private:
	struct Process
	{
		int id = 0; // the launcher's
		std::string mapId;
		int port = 0;
		bool autoRestart = false;
		double startTime = 0.0; // unscaled
	};

	void OnAppServerRegistered(AckResponseCode responseCode);
	void HandleRequestSpawnMap(ConnectionId sender, NetReader &message);
	bool HasRoomForInstance() const;
	void ReponseMapSpawn(std::uint32_t ackId, ResponseSpawnMapMessage::Error error);
	bool TryStartProcess(const std::string &mapId, bool autoRestart, const std::optional<SpawnRequest> &request);
	std::string ResolveExePath() const;
	std::vector<std::string> MakeArguments(const std::string &mapId, const std::optional<SpawnRequest> &request) const;
	void OnProcessExit(std::uint32_t spawnId, int status);
	std::optional<int> TakePort();
	void FreePort(int port);

	std::unique_ptr<CentralAppServerRegister> centralLink;
	int spawningPort = -1;
	int portCounter = -1;      // the next port that was never handed out
	std::deque<int> freePorts; // oldest first
	std::uint32_t processIdCounter = 0;
	std::uint32_t runNumber = 0;                    // tells the exits of an earlier run from those of this one
	std::map<std::uint32_t, Process> processes;     // by spawn id
	std::map<std::string, double> restartingScenes; // by map id: the unscaled time of the next start

	std::vector<std::function<void()>> mainThreadActions;
};

}
