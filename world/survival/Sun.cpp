#include "world/survival/Sun.h"

namespace Talvaro
{

void Sun::Describe(ClassInfo<Sun> &c)
{
	c.Base<Component>();
	DescribeCycle(c);
}

void Sun::OnCreate()
{
	StartCycle(Self());
}

void Sun::OnUpdate()
{
	SetTime(tempDeltaTime + DeltaTime());
	ApplyLighting(sun ? sun->Self() : Self());
}

}
