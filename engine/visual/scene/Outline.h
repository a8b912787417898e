#pragma once

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// While enabled, outlines every renderer on this object and its descendants.
class Outline : public Visual
{
public:
	static void Describe(ClassInfo<Outline> &c);

	Color color{1.0f, 0.89f, 0.55f, 1.0f};
	float width = 0.025f; // metres
};

}
