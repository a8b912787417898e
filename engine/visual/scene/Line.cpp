#include "engine/visual/scene/Line.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Line::Describe(ClassInfo<Line> &c)
{
	c.Base<Visual>();
	c.Fields<&Line::from, &Line::to, &Line::fromWidth, &Line::toWidth, &Line::fromColor, &Line::toColor>();
}

}
