/*
 * Watches the character's death state in the entity update and plays a random death sound when it
 * changes from alive to dead. `dirtyIsDead` holds the state of the previous update.
 */
#include "model/audio/CharacterDeathSoundComponent.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundSource.h"
#include "entity/character/BaseCharacterEntity.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

void CharacterDeathSoundComponent::Describe(ClassInfo<CharacterDeathSoundComponent> &c)
{
	c.Base<Component>();
	c.Fields<&CharacterDeathSoundComponent::audioSource, &CharacterDeathSoundComponent::soundData,
			 &CharacterDeathSoundComponent::volume>();
}

void CharacterDeathSoundComponent::PlaySound()
{
	if (!audioSource)
		return;
	audioSource->clip = soundData.GetRandomedAudioClip();
	// The level is read once per sound, so a later settings change applies from the next death on.
	audioSource->volume = volume * AudioManager::SfxLevel();
	audioSource->Play();
}

void CharacterDeathSoundComponent::EntityUpdate()
{
	if (!IsClient()) // nobody listens on a dedicated server
		return CacheEntity().SetPhasesEnabled(*this, UpdatePhase, false);
	const bool isDead = CacheEntity().IsDead();
	// The flag is updated on both changes: alive to dead plays, dead to dead does not, and a
	// revival rearms the sound for the next death.
	if (std::exchange(dirtyIsDead, isDead) != isDead && isDead)
		PlaySound();
}

}
