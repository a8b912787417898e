/*
 * Starts map servers, keeps a record of each and replaces those that should keep running.
 * Registration with the central server starts the configured maps, and a spawn request starts an
 * instance; both pass through SpawnMap and TryStartProcess, which takes a port, builds the command
 * line and files the child under a spawn id. An exit removes that record, schedules a restart if
 * one is wanted and queues the release of the port. OnLateUpdate works off restarts and queued
 * actions while registered, and Clean drops all this state when the run ends.
 */
#include "server/mmo/spawn/MapSpawnNetworkManager.h"

#include <algorithm>
#include <filesystem>
#include <tuple>
#include <utility>

#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/mmo/instance/MMOServerInstance.h"

namespace Talvaro::MMO
{

namespace
{

using SpawnError = ResponseSpawnMapMessage::Error;

// False as well when there is no server instance, so the editor's overrides then stay out of play.
bool IsInEditor()
{
	const MMOServerInstance *instance = MMOServerInstance::Singleton();
	return instance && instance->isEditor;
}

// The command line without the program, as it is logged. The last switch is set off by a second blank.
std::string ArgumentText(const std::vector<std::string> &arguments)
{
	// {"a", "-x", "-y"} becomes " -x  -y". The list must not be empty, because its last element is
	// read unconditionally.
	std::string text = " ";
	for (std::size_t i = 1; i + 1 < arguments.size(); ++i)
		text += arguments[i] + " ";
	return text + " " + arguments.back();
}

}

void MapSpawnNetworkManager::Describe(ClassInfo<MapSpawnNetworkManager> &c)
{
	c.Base<NetworkManager>();
	DescribeAppServer(c);
	c.Fields<&MapSpawnNetworkManager::exePath, &MapSpawnNetworkManager::notSpawnInBatchMode,
			 &MapSpawnNetworkManager::startPort, &MapSpawnNetworkManager::spawningMaps,
			 &MapSpawnNetworkManager::maxInstances, &MapSpawnNetworkManager::isOverrideExePath,
			 &MapSpawnNetworkManager::overrideExePath, &MapSpawnNetworkManager::editorNotSpawnInBatchMode>();
}

const std::string &MapSpawnNetworkManager::ExePath() const
{
	return isOverrideExePath && IsInEditor() ? overrideExePath : exePath;
}

bool MapSpawnNetworkManager::NotSpawnInBatchMode() const
{
	return IsInEditor() ? editorNotSpawnInBatchMode : notSpawnInBatchMode;
}

CentralAppServerRegister &MapSpawnNetworkManager::CentralLink()
{
	if (!centralLink)
	{
		// Created on first use, so whoever asks first gets a link that already has its callback
		// and its handler.
		centralLink = std::make_unique<CentralAppServerRegister>(*this, *this);
		centralLink->onAppServerRegistered = [this](AckResponseCode code, const auto &)
		{ OnAppServerRegistered(code); };
		centralLink->Handle(MMOMessageTypes::RequestSpawnMap, this, &MapSpawnNetworkManager::HandleRequestSpawnMap);
	}
	return *centralLink;
}

void MapSpawnNetworkManager::SpawnMap(const std::string &mapId, bool autoRestart,
									  const std::optional<SpawnRequest> &request)
{
	const bool isStarted = TryStartProcess(mapId, autoRestart, request);
	// A request is answered at once, whether or not the start worked. Only an auto-restart map is
	// tried again: after a failure at 100 s it is due at 105 s.
	if (request)
		ReponseMapSpawn(request->ackId, isStarted ? SpawnError::None : SpawnError::CannotExecute);
	if (!isStarted && autoRestart)
		restartingScenes[mapId] = App().clock.UnscaledTime() + RESTART_DELAY;
}

void MapSpawnNetworkManager::ExecuteOnMainThread(std::function<void()> action)
{
	mainThreadActions.push_back(std::move(action));
}

// --- Start and stop

void MapSpawnNetworkManager::Clean()
{
	cleanHook(*this);
	spawningPort = portCounter = -1;
	freePorts.clear();
	mainThreadActions.clear();
	processIdCounter = 0;
	// Raised so that exits of this run's children, which are reported later, no longer match the
	// number they captured. Spawn ids begin again at 1 in the next run, and a late exit could
	// otherwise remove the record of a new process.
	++runNumber;
	// The records are moved out first, so nothing that happens during the loop can alter what it
	// walks over. Without a launcher there are no records either, and the null pointer isn't
	// touched.
	for (const auto &[spawnId, process] : std::exchange(processes, {}))
		launcher->Terminate(process.id);
	restartingScenes.clear();
}

void MapSpawnNetworkManager::OnCreate()
{
	NetworkManager::OnCreate();
	// The link has to exist before the hook below receives this manager, and OnStopServer and
	// OnLateUpdate use it without a check.
	CentralLink();
	onInitCentralAppServerRegisterHook(*this);
}

void MapSpawnNetworkManager::OnStartServer()
{
	// A launcher that was set beforehand is kept.
	if (!launcher)
		launcher = MakeProcessLauncher(App());
	onStartServerHook(*this);
	CentralLink().OnStartServer();
	spawningPort = portCounter = startPort;
	NetworkManager::OnStartServer();
}

void MapSpawnNetworkManager::OnStopServer()
{
	centralLink->OnStopServer();
	Clean();
	NetworkManager::OnStopServer();
}

void MapSpawnNetworkManager::OnStartClient(ClientEndpoint &endpoint)
{
	onStartClientHook(*this, endpoint);
	NetworkManager::OnStartClient(endpoint);
}

void MapSpawnNetworkManager::OnStopClient()
{
	// While this peer is still a server, the end of its client must not take the map servers down.
	if (!IsServer())
		Clean();
	NetworkManager::OnStopClient();
}

void MapSpawnNetworkManager::OnLateUpdate()
{
	if (!IsServer() || !centralLink->IsRegisteredToCentralServer())
		return;

	// The queue is swapped for an empty one, so an action may queue another, which then waits for
	// the next frame. Actions come before restarts, so a port released here can be used again just
	// below.
	for (const auto &action : std::exchange(mainThreadActions, {}))
		action();

	// SpawnMap puts a map back into restartingScenes when its start fails. Walking over a detached
	// copy keeps that insertion out of this loop, and entries that aren't due yet are put back
	// with their old time.
	for (const auto &[mapId, startTime] : std::exchange(restartingScenes, {}))
		if (App().clock.UnscaledTime() >= startTime)
			SpawnMap(mapId, true);
		else
			restartingScenes[mapId] = startTime;
}

void MapSpawnNetworkManager::OnDestroy()
{
	Clean();
	NetworkManager::OnDestroy();
}

// --- The link to the central server

// Also runs after each reconnection, when most maps are still served.
void MapSpawnNetworkManager::OnAppServerRegistered(AckResponseCode responseCode)
{
	if (responseCode != AckResponseCode::Success)
		return;
	// An empty list is filled once and then stays filled, so later registrations go by the same
	// maps.
	if (spawningMaps.empty())
		for (const auto &[id, map] : GameInstance::MapInfos())
			spawningMaps.push_back(map);
	for (const BaseMapInfo *map : spawningMaps)
	{
		const auto servesMap = [map](const auto &entry)
		{ return entry.second.autoRestart && entry.second.mapId == map->Id(); };
		// Null entries are skipped, and so are maps that already run or wait for their restart;
		// otherwise each reconnection would start a second server for them. Instances of the same
		// map don't count as serving it.
		if (map && !restartingScenes.contains(map->Id()) && std::ranges::none_of(processes, servesMap))
			SpawnMap(map->Id(), true);
	}
}

void MapSpawnNetworkManager::HandleRequestSpawnMap(ConnectionId, NetReader &message)
{
	const auto header = message.Read<BaseAckMessage>();
	const auto request = message.Read<RequestSpawnMapMessage>();
	// A message that can't be read in full gets no answer.
	if (message.HasFailed())
		return;
	if (!centralLink->IsRegisteredToCentralServer())
		ReponseMapSpawn(header.ackId, SpawnError::NotReady);
	else if (!GameInstance::MapInfos().Contains(request.mapId))
		ReponseMapSpawn(header.ackId, SpawnError::EmptySceneName);
	else if (!IsValidInstanceId(request.instanceId)) // it goes into a command line and a file name
		ReponseMapSpawn(header.ackId, SpawnError::Unauthorized);
	else if (!HasRoomForInstance())
	{
		LogWarning("[MapSpawnNetworkManager] The limit of {} instances is reached: none of {} is started", maxInstances,
				   request.mapId);
		ReponseMapSpawn(header.ackId, SpawnError::NotReady);
	}
	else
		SpawnMap(request.mapId, false, SpawnRequest{header.ackId, request.instanceId});
}

bool MapSpawnNetworkManager::HasRoomForInstance() const
{
	// Only instances count towards the limit. With maxInstances at 2, two instances and five
	// permanent maps, 2 < 2 is false and the next request is refused.
	return maxInstances <= 0 ||
		   std::ranges::count_if(processes, [](const auto &entry) { return !entry.second.autoRestart; }) < maxInstances;
}

void MapSpawnNetworkManager::ReponseMapSpawn(std::uint32_t ackId, SpawnError error)
{
	Answer(*centralLink, MMOMessageTypes::ResponseSpawnMap, ackId, ResponseSpawnMapMessage{.error = error});
}

// --- Processes

bool MapSpawnNetworkManager::TryStartProcess(const std::string &mapId, bool autoRestart,
											 const std::optional<SpawnRequest> &request)
{
	if (!IsServer())
		return false;
	const std::optional<int> port = TakePort();
	if (!port)
	{
		LogError("[MapSpawnNetworkManager] No port from {} on is free: {} is not started", startPort, mapId);
		return false;
	}
	// Must be set before MakeArguments, which takes the map server's port from it.
	spawningPort = *port;

	const std::vector<std::string> arguments = MakeArguments(mapId, request);
	LogInfo("[MapSpawnNetworkManager] Starting process from: {}", arguments.front());
	LogInfo("[MapSpawnNetworkManager] Starting process with args: {}", ArgumentText(arguments));
	// Drawn before the start because the exit callback has to carry it, while the process id is
	// only known afterwards. A failed start uses up a number.
	const std::uint32_t spawnId = ++processIdCounter;
	// The exit may be reported after this manager is gone or has begun another run, so the
	// callback checks for both before it touches anything.
	const Result<int> id =
		launcher->Start(arguments,
						[self = Ref<MapSpawnNetworkManager>(this), run = runNumber, spawnId](int status)
						{
							if (self && self->runNumber == run)
								self->OnProcessExit(spawnId, status);
						});
	if (!id)
	{
		LogError(
			"[MapSpawnNetworkManager] Tried to start a process at: '{}' but it failed. Make sure that you have set "
			"correct the 'exePath' in 'MapSpawnNetworkManager' component ({})",
			arguments.front(), id.Reason());
		// Nothing will run on this port, so it goes to the end of the queue for a later start.
		FreePort(*port);
		return false;
	}
	// Filed only after Start has returned. This relies on the launcher reporting an exit in a
	// later frame: OnProcessExit ignores an id that has no record.
	processes[spawnId] = {*id, mapId, *port, autoRestart, App().clock.UnscaledTime()};
	LogInfo("[MapSpawnNetworkManager] Process started. Spawn Id: {}, pid: {}", spawnId, *id);
	return true;
}

std::string MapSpawnNetworkManager::ResolveExePath() const
{
	if (!ExePath().empty())
		return ExePath();
	// A name without a folder was found through PATH, not here.
	const std::vector<std::string> &own = App().settings.arguments;
	std::error_code error;
	if (!own.empty() && own.front().find('/') != std::string::npos && std::filesystem::exists(own.front(), error))
		return own.front();
	// The link names the running binary itself. If it can't be read, the path is empty.
	return std::filesystem::read_symlink("/proc/self/exe", error);
}

std::vector<std::string> MapSpawnNetworkManager::MakeArguments(const std::string &mapId,
															   const std::optional<SpawnRequest> &request) const
{
	using Instance = MMOServerInstance;
	std::vector<std::string> arguments = {ResolveExePath()};
	if (!NotSpawnInBatchMode())
		arguments.insert(arguments.end(), {"-batchmode", "-nographics"});
	arguments.insert(arguments.end(), {Instance::ARG_MAP_ID, mapId});
	if (request)
		arguments.insert(arguments.end(), {Instance::ARG_INSTANCE_ID, request->instanceId});
	// The start switch stays last, since ArgumentText sets off the last argument in the log.
	arguments.insert(arguments.end(),
					 {Instance::ARG_CENTRAL_ADDRESS, centralNetworkAddress, Instance::ARG_CENTRAL_PORT,
					  std::to_string(centralNetworkPort), Instance::ARG_MACHINE_ADDRESS, machineAddress,
					  Instance::ARG_MAP_PORT, std::to_string(spawningPort), Instance::ARG_START_MAP_SERVER});
	return arguments;
}

void MapSpawnNetworkManager::OnProcessExit(std::uint32_t spawnId, int status)
{
	// Extracting removes the record but keeps it alive in `entry`, so the reference below holds
	// until the function returns.
	const auto entry = processes.extract(spawnId);
	if (entry.empty())
		return;
	const Process &process = entry.mapped();
	if (process.autoRestart)
	{
		const double now = App().clock.UnscaledTime();
		// A server started at 100 s that ends at 104 s is due again at 109 s, which keeps a
		// crashing one from being restarted in every frame. One that ends at 160 s is due at once.
		restartingScenes[process.mapId] = now - process.startTime < MIN_UPTIME ? now + RESTART_DELAY : now;
	}
	if (status != 0)
		LogWarning("[MapSpawnNetworkManager] The server of {} ended with status {}", process.mapId, status);
	// The port is copied because the record is gone by the time this runs.
	ExecuteOnMainThread(
		[this, spawnId, port = process.port]
		{
			FreePort(port);
			LogInfo("[MapSpawnNetworkManager] Process spawn id: {} killed.", spawnId);
		});
}

// A port that something else holds is passed over for the rest of this run. If none seems free, none is given up: the
// probe also fails while the process is out of file descriptors.
std::optional<int> MapSpawnNetworkManager::TakePort()
{
	constexpr int lastPort = 65535;
	const auto before = std::pair(freePorts, portCounter);
	while (!freePorts.empty() || (portCounter > 0 && portCounter <= lastPort))
	{
		// Released ports go first, the oldest in front. With 8001 released and the counter at
		// 8003, 8001 is probed first; if it is held, it is dropped and 8003 comes next.
		const int port = freePorts.empty() ? portCounter++ : freePorts.front();
		if (!freePorts.empty())
			freePorts.pop_front();
		if (launcher->IsPortFree(port, useWebSocket))
			return port;
	}
	// Brings back the ports that the failed search has dropped, so a later call can try them
	// again.
	std::tie(freePorts, portCounter) = before;
	return std::nullopt;
}

void MapSpawnNetworkManager::FreePort(int port)
{
	freePorts.push_back(port);
}

}
