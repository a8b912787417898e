#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class BaseGameEntity;
class DamageableEntity;
class ICharacterData;

// Whether a built wall, roof or door lies between the aim points of the two. Furniture, such as a chest, shields
// nobody. False for a target that is such a piece itself, whose aim point may lie inside its neighbour, and in 2D.
bool IsWalledOff(const DamageableEntity &attacker, const DamageableEntity &target);

// Whether a built wall, roof or closed door keeps a character from using a thing.
bool IsBehindWall(const BaseGameEntity &user, const BaseGameEntity &thing);
// Whether a character may use a thing that clients offer at this distance in metres: it is measured from their
// RequestPosition, and no wall may lie between.
bool IsInReach(const BaseGameEntity &user, const BaseGameEntity &thing, float distance);

// Metres that a rider covers before the server hears of it.
inline constexpr float LagDistance = 5.0f;

// Server: whether a character or vehicle can have gone straight from one place to the other, or have fallen or jumped,
// without passing through a wall, roof or closed door. What closed in the last seconds counts as open: the player may
// not have seen it yet.
bool IsWayFree(Vector3 from, Vector3 to);
// Server: whether the middle of a character is within such a piece.
bool IsInWall(Vector3 at);
// Server: whether there is a way around. A search that finds none can take 2 ms.
bool IsWayAround(Vector3 from, Vector3 to);
// Server: where a character may enter the map who was last at this position. Below the land, in a rock, or inside a
// closed ring of other people's buildings without an unlocked door, it is the nearest place outside.
Vector3 FindWayOut(const ICharacterData &character, Vector3 position);
}
