/*
 * Holds an equipment's level and plays its launch effects, leaving the look of a level to
 * subclasses. Launch effects stay inactive until an attack picks one.
 */
#include "model/equipment/BaseEquipmentEntity.h"

#include "core/actors/CharacterSounds.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"
#include "model/effects/GameEffect.h"

namespace Talvaro
{

void BaseEquipmentEntity::Describe(ClassInfo<BaseEquipmentEntity> &c)
{
	c.Base<Component>();
	c.Fields<&BaseEquipmentEntity::weaponLaunchEffects, &BaseEquipmentEntity::weaponLaunchSoundEffects,
			 &BaseEquipmentEntity::missileDamageTransform>();
}

void BaseEquipmentEntity::SetLevel(int value)
{
	// The new value is stored before OnLevelChanged runs, so Level() already agrees with the
	// argument there. Setting the level it already has, such as 0 on a fresh entity, notifies
	// nobody.
	if (std::exchange(level, value) != value)
		OnLevelChanged(value);
}

void BaseEquipmentEntity::PlayWeaponLaunchEffect()
{
	// If the pick lands on a null entry no effect plays, but the sound below still does.
	if (!weaponLaunchEffects.empty())
		if (GameEffect *effect =
				weaponLaunchEffects[App().random.Range(0, static_cast<int>(weaponLaunchEffects.size()))])
			effect->Play();
	PlaySoundEffect(App(), PickRandomClip(App(), weaponLaunchSoundEffects), Position());
}

void BaseEquipmentEntity::OnEnable()
{
	for (const GameEffect *effect : weaponLaunchEffects)
		if (effect)
			effect->Self().SetActive(false);
}

}
