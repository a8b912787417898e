#pragma once

#include <map>
#include <string>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

class BaseGameNetworkManager;

// Server: populates a newly loaded scene with portals, NPCs, monsters and harvestables, one item or area per frame.
// Players are admitted only afterwards. Progress is reported through the manager's onSpawnEntities events; a failure
// ends the session.
class WorldSpawner
{
public:
	static constexpr double INSTANTIATES_OBJECTS_DELAY = 0.5; // seconds after the scene has loaded
	static constexpr const char *INSTANTIATES_OBJECTS_DELAY_STATE_KEY = "INSTANTIATES_OBJECTS_DELAY";

	explicit WorldSpawner(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~WorldSpawner() { routine.Stop(); }

	// The spawn starts once all of these are true. Extensions add their own conditions.
	std::map<std::string, bool> readyToInstantiateObjectsStates;

	// Starts the spawn and returns at once.
	virtual void SpawnEntities();
	// Cancels a running spawn and stops admitting players.
	void Reset();
	// Registers what a new scene can plant and spawn, and refills the object pools. Also runs on clients.
	void RegisterEntities();

	bool IsReadyToInstantiateObjects(); // latches until Reset
	bool IsReadyToInstantiatePlayers() const { return isReadyToInstantiatePlayers; }

	static Task<> WaitOneFrame();

protected:
	BaseGameNetworkManager &manager;

private:
	// Never outlives the manager: Reset and the destructor stop it.
	static Routine SpawnRoutine(BaseGameNetworkManager *session, unsigned run);

	Routine routine;
	unsigned currentRun = 0; // incremented by Reset, so that a routine notices a reset from within its own step
	double serverSceneLoadedTime = 0.0;
	bool isReadyToInstantiateObjects = false;
	bool isReadyToInstantiatePlayers = false;
};

}
