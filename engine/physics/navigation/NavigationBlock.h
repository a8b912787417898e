#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

struct BlockState;

// Keeps walkers out of a box for as long as it is running: a player's wall, a closed door. It follows its object.
class NavigationBlock : public Component
{
public:
	static void Describe(ClassInfo<NavigationBlock> &c);
	NavigationBlock();
	~NavigationBlock() override;

	// In the object's own space. Without a size, every solid collider on the object and below it blocks where it
	// stands.
	Vector3 center = Zero;
	Vector3 size = Zero;

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	std::unique_ptr<BlockState> state;
};

}
