#include "model/RegisterModel.h"

#include "engine/core/object/Describe.h"
#include "model/animation/Animation2D.h"
#include "model/animation/AnimationCharacterModel.h"
#include "model/animation/AnimatorCharacterModel.h"
#include "model/animation/CharacterModel.h"
#include "model/animation/CharacterPitchIK.h"
#include "model/audio/AudioManager.h"
#include "model/audio/AudioSourceSetter.h"
#include "model/audio/CharacterDeathSoundComponent.h"
#include "model/audio/CharacterFootstepSoundComponent.h"
#include "model/audio/DayNightAmbience.h"
#include "model/audio/Music.h"
#include "model/base/CharacterModelManager.h"
#include "model/base/Direction2DFacing.h"
#include "model/base/VehicleParts.h"
#include "model/creation/CharacterCreator_BaseCharacterModel.h"
#include "model/creation/CharacterCustom.h"
#include "model/creation/Customizations.h"
#include "model/effects/GameEffect.h"
#include "model/effects/ProjectileEffect.h"
#include "model/equipment/ContainerSetters.h"
#include "model/equipment/EquipmentEntity.h"

namespace Talvaro
{

void RegisterModel()
{
	RegisterClasses<AnimationCharacterModel, AnimationClip2D, AnimatorCharacterModel, CharacterModel,
					CharacterPitchIK>();
	RegisterClasses<AudioManager, AudioSourceSetter, CharacterDeathSoundComponent, CharacterFootstepSoundComponent,
					Music, Music2>();
	RegisterClasses<CharacterModelManager, Direction2DFacing, GameEntityModel, ModelVariants>();
	RegisterClasses<CharacterCreator_BaseCharacterModel, CharacterCustom, Customizations>();
	RegisterClasses<GameEffect, ProjectileEffect>();
	RegisterClasses<DayNightAmbience, GroundAlignment, RollingWheel>();
	RegisterClasses<EffectContainerSetter, EquipmentContainerSetter, EquipmentContainerSetter1, EquipmentEntity>();
}

}
