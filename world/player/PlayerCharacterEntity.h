#pragma once

#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

// The player entity of a 3D game.
class PlayerCharacterEntity : public BasePlayerCharacterEntity
{
public:
	static void Describe(ClassInfo<PlayerCharacterEntity> &c);
};

// The player entity of a 2D game.
class PlayerCharacterEntity2D : public BasePlayerCharacterEntity
{
public:
	static void Describe(ClassInfo<PlayerCharacterEntity2D> &c);
};

}
