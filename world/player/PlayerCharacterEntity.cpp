/*
 * Both player entities describe nothing beyond their shared base, so the 3D and 2D kinds differ
 * only by type.
 */
#include "world/player/PlayerCharacterEntity.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void PlayerCharacterEntity::Describe(ClassInfo<PlayerCharacterEntity> &c)
{
	c.Base<BasePlayerCharacterEntity>();
}

void PlayerCharacterEntity2D::Describe(ClassInfo<PlayerCharacterEntity2D> &c)
{
	c.Base<BasePlayerCharacterEntity>();
}

}
