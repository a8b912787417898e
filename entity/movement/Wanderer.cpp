#include "entity/movement/Wanderer.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void Wanderer::Describe(ClassInfo<Wanderer> &c)
{
	c.Base<Component>();
	c.Field("range", &Wanderer::range);
	c.Field("minPause", &Wanderer::minPause);
	c.Field("maxPause", &Wanderer::maxPause);
}

void Wanderer::EntityStart()
{
	spawnPosition = Position();
	pauseRemaining = App().random.Range(0.0f, maxPause);
}

void Wanderer::EntityUpdate()
{
	if (!IsServer() || CacheEntity().GetNetworkIdentity().ObserverCount() == 0)
		return;
	pauseRemaining -= DeltaTime();
	if (pauseRemaining > 0.0f)
		return;
	Random &random = App().random;
	pauseRemaining = random.Range(minPause, maxPause);
	const Vector2 offset = random.InCircle() * range;
	CacheEntity().PointClickMovement(spawnPosition + Vector3(offset.x, 0.0f, offset.y));
}

}
