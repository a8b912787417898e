#include "engine/visual/scene/Line.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Line::Describe(ClassInfo<Line> &c)
{
	c.Base<Visual>();
	c.Field("from", &Line::from);
	c.Field("to", &Line::to);
	c.Field("fromWidth", &Line::fromWidth);
	c.Field("toWidth", &Line::toWidth);
	c.Field("fromColor", &Line::fromColor);
	c.Field("toColor", &Line::toColor);
}

}
