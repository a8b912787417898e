#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Switches off the shadows of harvestables and of all untagged scenery, until the scene is loaded again.
class ItemCheck : public Component
{
public:
	static void Describe(ClassInfo<ItemCheck> &c);

	void CallItemCheck();
};

}
