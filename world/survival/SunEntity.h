#pragma once

#include <map>
#include <string>

#include "entity/base/BaseGameEntity.h"
#include "world/survival/DayNightCycle.h"

namespace Talvaro
{

// Day and night of a map, on the object named "Sun". The server runs the clock and replicates it to all clients, which
// extrapolate it and light their scene from it. Only the server decides when a half of the day ends.
class SunEntity : public BaseGameEntity, public DayNightCycle
{
public:
	static void Describe(ClassInfo<SunEntity> &c);

	// The sun of the peer's scene, or null.
	static SunEntity *Find(Application &app);

	// --- Server.
	void RestoreClock(float secondsSinceSunrise);
	// The game time at which a player's last night wave came here, by AllowanceId.
	std::map<std::string, double> waveTimes;

protected:
	void EntityAwake() override;
	void EntityUpdate() override;
	void SetupNetElements(NetworkSetup &net) override;

private:
	void AdvanceServerClock(float seconds);
	void ExtrapolateClock();
	void OnServerTimeChange(bool isInitial, const float &time);

	SyncField<float> serverTime;
	float clockError = 0.0f; // remote clients: seconds that are still to be slewed in
};

}
