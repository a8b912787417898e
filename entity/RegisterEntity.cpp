#include "entity/RegisterEntity.h"

#include "engine/core/object/Describe.h"
#include "entity/base/ServerCharacter.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/character/CharacterRecoveryComponent.h"
#include "entity/character/CharacterSkillAndBuffComponent.h"
#include "entity/combat/AreaBuffEntity.h"
#include "entity/combat/AreaDamageEntity.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "entity/combat/CharacterHitBox.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "entity/combat/DamageableHitBox.h"
#include "entity/combat/MissileDamageEntity.h"
#include "entity/combat/SafeArea.h"
#include "entity/combat/UnHittable.h"
#include "entity/movement/BoatEntityMovement.h"
#include "entity/movement/MovementAdjustments.h"
#include "entity/movement/NavMeshEntityMovement.h"
#include "entity/movement/RigidBodyEntityMovement.h"
#include "entity/movement/RigidBodyEntityMovement2D.h"
#include "entity/vehicles/VehicleEntity.h"

namespace Talvaro
{

void RegisterEntity()
{
	RegisterClasses<AreaBuffEntity, AreaDamageEntity, BaseCharacterEntity, BoatEntityMovement, CharacterAttackComponent,
					CharacterEquipmentComponent, CharacterHitBox, CharacterLootComponent, CharacterRecoveryComponent,
					CharacterSkillAndBuffComponent, CharacterSkillComponent, DamageableHitBox, MissileDamageEntity,
					MountEntity, MovementColliderAdjustment, MovementTransformAdjustment, NavMeshEntityMovement,
					RigidBodyEntityMovement, RigidBodyEntityMovement2D, SafeArea, ServerCharacter, UnHittable,
					VehicleEntity>();
}

}
