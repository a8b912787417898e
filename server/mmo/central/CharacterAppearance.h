#pragma once

namespace Talvaro
{
class ArmorType;
}

namespace Talvaro::MMO
{

// A new character's look is its first seven equip items, one of each appearance type. The client sends them after the
// fields of its request.
inline constexpr int appearanceSlotCount = 7;

// Whether items of this type are part of the look: hair, face and so on.
bool CheckItem(const ArmorType *armorType);

// Subscribes to the two hooks of CentralNetworkManager that write and read them. Later calls do nothing.
void RegisterCharacterAppearance();

}
