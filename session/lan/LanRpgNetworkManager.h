#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "character/records/PlayerCharacterData.h"
#include "session/lan/GuestKeys.h"
#include "session/lan/GuestSaves.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

class LanDiscovery;

enum class GameStartType
{
	Client = 0,
	Host = 1,
	SinglePlayer = 2,
};

enum class EnableGmCommandType
{
	Everyone = 0,
	HostOnly = 1,
};

// Single-player and LAN sessions. Each player brings their own character and saves it on their own machine; the host
// also saves its buildings and storages. When the host warps to another map, everybody comes along.
//
// Friends play together only while each of them can save. A host that can't sends its guests home and plays on alone; a
// guest who can't goes home, and joins no world.
class LanRpgNetworkManager : public BaseGameNetworkManager
{
public:
	static void Describe(ClassInfo<LanRpgNetworkManager> &c);

	LanRpgNetworkManager();
	~LanRpgNetworkManager() override;

	// The current peer's manager, or null if it has none or one of another class.
	static LanRpgNetworkManager *Singleton();

	// Template values.
	float autoSaveDuration = 2.0f; // seconds
	EnableGmCommandType enableGmCommands = EnableGmCommandType::Everyone;

	bool isTakenAlong = false; // at a guest: the host has changed the map, and the HUD has yet to say so

	// Set these before StartGame; for a client also `networkAddress`.
	GameStartType startType = GameStartType::Client;
	std::optional<PlayerCharacterData> selectedCharacter;

	// Ends a running session and starts one as `startType`; a host starts on its character's map. Returns false, after
	// telling the player why, if another game plays the character, the port is in use or a guest can't save. A client's
	// failure to connect comes later, as a disconnect.
	bool StartGame();
	// Opens a map to the LAN without a local player. Returns false if the port is in use.
	bool StartDedicatedServer(BaseMapInfo &map);
	// Neither loads nor writes save files until the running session ends.
	void DisableSaving() { isSavingDisabled = true; }

	// A guest asks for nothing more, and stays until the host has saved what they have asked for. Otherwise their file
	// could keep what somebody else has already received.
	void Leave() override;
	// Each player saves on their own machine, guests as soon as the host has saved: see GuestSaves.
	void SaveCharacters(const std::vector<BasePlayerCharacterEntity *> &players) override;

	LanDiscovery &CacheDiscovery() const;

	void WarpCharacterToInstance(BasePlayerCharacterEntity &player, const std::string &mapName,
								 Vector3 position) override;
	bool IsInstanceMap() const override { return false; }

protected:
	void Clean() override;
	Task<> PreSpawnEntities() override;
	bool CanChangeMap(const BasePlayerCharacterEntity &player, const std::string &mapName) const override;
	void WarpToMap(BasePlayerCharacterEntity &player, const std::string &mapName, Vector3 position) override;
	void HandleUpdateMapInfoAtClient(ConnectionId sender, NetReader &message) override;

	void OnCreate() override;
	void OnLateUpdate() override;
	void RegisterServerMessages() override;
	void RegisterClientMessages() override;
	void OnStartServer() override;
	void OnStopping() override;
	void OnStopServer() override;
	void OnServerOnlineSceneLoaded() override;
	void OnPeerConnected(ConnectionId connection) override;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override;
	ClientStanding StandingOf(ConnectionId connection) const override;
	void OnClientDisconnected(const DisconnectInfo &info) override;
	void SerializeClientReadyExtra(NetWriter &writer) override;
	void DeserializeClientReadyExtra(ConnectionId connection, NetReader &message) override;

private:
	class SavedWorld;
	struct PendingSpawnPlayerCharacter
	{
		ConnectionId connectionId;
		PlayerCharacterData playerCharacterData;
	};

	bool StartHosting(bool isOffline);
	void SpawnPlayerCharacter(ConnectionId connection, PlayerCharacterData &record);
	// Gives the record the id that it has in this world. Returns whether the player may be spawned now. If not, they
	// are disconnected, or they wait until the player's own old connection is.
	bool ClaimCharacter(ConnectionId connection, PlayerCharacterData &record);
	ConnectionId FindHolder(const std::string &characterId, ConnectionId asker) const;
	void RestoreGroups(BasePlayerCharacterEntity &player);
	Routine AwaitProof(ConnectionId guest);
	void ChangeMap(BaseMapInfo &map, Vector3 position);
	void Save();
	void SaveCharacter(BasePlayerCharacterEntity &player);
	void SaveWorld();
	void SaveWithGuests();
	void SaveBeforeSceneEnds();
	void EndVisits();
	void LeaveBeforeQuit();

	double lastSaveTime = 0.0;
	bool isSavingDisabled = false;

	// Of the selected character as the session started; a host may give it another id. The host's world is saved under
	// this one.
	std::string ownId, ownName;

	// Guest.
	struct Visit
	{
		static constexpr double LeaveNow = 0.0; // a deadline that has passed: the host has answered

		std::optional<double> leaveDeadline;  // unscaled time; set while Leave waits
		std::optional<std::string> newSaveId; // of the character's next save, until that is on disk
		bool isSavePending = false; // the host has yet to save what it has changed together with this character
	} visit;

	// Server.
	struct Hosting
	{
		GuestSaves guestSaves;
		bool isOwnCharacterSaved = false;                  // in this session
		std::map<ConnectionId, std::string> arrivingSaves; // the ids of the saves that joining guests bring
		std::set<ConnectionId> savingGuests;               // are to save as soon as the host has
		std::set<ConnectionId> leavingGuests;              // may go then
		bool isSavingWithGuests = false;
		GuestKeys guestKeys;
		std::unique_ptr<SavedWorld> savedWorld;  // of the current scene
		std::optional<Vector3> teleportPosition; // the arrival point of the last map change
		std::vector<PendingSpawnPlayerCharacter> pendingSpawnPlayerCharacters; // ready before the world was
		std::map<ConnectionId, PlayerCharacterData> warpingCharacters;         // as they left the previous map
	} hosting;
};

}
