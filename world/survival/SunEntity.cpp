#include "world/survival/SunEntity.h"

#include <algorithm>
#include <cmath>

#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

constexpr float clockSyncInterval = 0.5f; // seconds
constexpr float clockSnapError = 2.0f;    // seconds
constexpr float clockSlewRate = 0.5f;     // below 1, so that a correction never turns the sun back

struct SceneSun
{
	Ref<SunEntity> entity; // spares thousands of monsters a search of the scene
	float time = 0.0f;     // of this peer's last sun, for a map's first frames before its clock is set
};

}

void SunEntity::Describe(ClassInfo<SunEntity> &c)
{
	c.Base<BaseGameEntity>();
	DescribeCycle(c);
}

SunEntity *SunEntity::Find(Application &app)
{
	return app.Get<SceneSun>().entity;
}

void SunEntity::RestoreClock(float secondsSinceSunrise)
{
	SetTime(secondsSinceSunrise);
	serverTime = tempDeltaTime;
	App().Get<SceneSun>().time = tempDeltaTime;
}

void SunEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	auto &scene = App().Get<SceneSun>();
	scene.entity = this;
	GetNetworkIdentity().visibleRange = -1.0f;
	serverTime.onChange.Add(this, &SunEntity::OnServerTimeChange);
	StartCycle(Self());
	if (scene.time > 0.0f)
		SetTime(scene.time);
}

void SunEntity::EntityUpdate()
{
	BaseGameEntity::EntityUpdate();
	float &lastTime = App().Get<SceneSun>().time;
	if (GetNetworkIdentity().IsSpawned())
	{
		if (IsServer())
			AdvanceServerClock(DeltaTime());
		else
			ExtrapolateClock();
		lastTime = tempDeltaTime;
	}
	else if (lastTime == 0.0f)
		return; // without a clock, the scene keeps the light that it was made with
	ApplyLighting(Self());
}

void SunEntity::SetupNetElements(NetworkSetup &net)
{
	BaseGameEntity::SetupNetElements(net);
	net.Field(serverTime, {.channel = Channel::Reliable, .interval = 0.0f});
	if (IsServer())
		serverTime = tempDeltaTime;
}

void SunEntity::AdvanceServerClock(float seconds)
{
	const bool wasDay = isDay;
	SetTime(tempDeltaTime + seconds);
	if (isDay != wasDay || std::abs(tempDeltaTime - serverTime) >= clockSyncInterval)
		serverTime = tempDeltaTime;
}

void SunEntity::ExtrapolateClock()
{
	const float maxSlew = DeltaTime() * clockSlewRate;
	const float slew = std::clamp(clockError, -maxSlew, maxSlew);
	clockError -= slew;
	// Waits at the horizon for the server.
	const float halfEnd = std::nextafter(isDay ? DayTimeSec : AdaySec(), 0.0f);
	SetTime(std::min(tempDeltaTime + DeltaTime() + slew, halfEnd));
}

void SunEntity::OnServerTimeChange(bool isInitial, const float &time)
{
	if (IsServer() || !IsFinite(time))
		return;
	clockError = time - tempDeltaTime;
	if (isInitial || (time < DayTimeSec) != isDay || std::abs(clockError) > clockSnapError)
	{
		SetTime(time);
		clockError = 0.0f;
	}
}

}
