#include "entity/movement/Wanderer.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void Wanderer::Describe(ClassInfo<Wanderer> &c)
{
	c.Base<Component>();
	c.Field("range", &Wanderer::range);
	c.Field("leastPause", &Wanderer::leastPause);
	c.Field("mostPause", &Wanderer::mostPause);
}

void Wanderer::EntityStart()
{
	home = Position();
	pause = App().random.Range(0.0f, mostPause);
}

void Wanderer::EntityUpdate()
{
	if (!IsServer() || CacheEntity().Identity().ObserverCount() == 0)
		return;
	pause -= DeltaTime();
	if (pause > 0.0f)
		return;
	Random &random = App().random;
	pause = random.Range(leastPause, mostPause);
	const Vector2 way = random.InCircle() * range;
	CacheEntity().PointClickMovement(home + Vector3(way.x, 0.0f, way.y));
}

}
