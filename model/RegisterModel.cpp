#include "model/RegisterModel.h"

#include "engine/core/object/Describe.h"
#include "model/animation/AnimatorCharacterModel.h"
#include "model/audio/AudioManager.h"
#include "model/audio/AudioSourceSetter.h"
#include "model/audio/DayNightAmbience.h"
#include "model/audio/Music.h"
#include "model/base/CharacterModelManager.h"
#include "model/base/FigureModel.h"
#include "model/base/VehicleParts.h"
#include "model/effects/GameEffect.h"
#include "model/effects/ProjectileEffect.h"
#include "model/equipment/ContainerSetters.h"
#include "model/equipment/EquipmentEntity.h"

namespace Talvaro
{

void RegisterModel()
{
	RegisterClasses<DayNightAmbience, GroundAlignment, RollingWheel>();
	RegisterClasses<AudioManager, AudioSourceSetter, Music, Music2>();
	RegisterClasses<GameEntityModel, AnimatorCharacterModel, CharacterModelManager, ModelVariants, GameEffect,
					ProjectileEffect, EquipmentEntity, EquipmentContainerSetter, EquipmentContainerSetter1,
					EffectContainerSetter, FigureModel>();
}

}
