#pragma once

namespace Talvaro
{

class DamageableEntity;

// Whether a built wall, roof or door lies between the aim points of the two. Furniture, such as a chest, shields
// nobody. False for a target that is such a piece itself, whose aim point may lie inside its neighbour, and in 2D.
bool IsWalledOff(const DamageableEntity &attacker, const DamageableEntity &target);

}
