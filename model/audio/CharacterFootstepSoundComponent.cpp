/*
 * Times a character's footsteps and landing effects from its movement state. EntityUpdate counts
 * time in the air and time since the last step, and CurrentSettings selects the sound set and step
 * delay for the current way of moving. PlaySound and PlayEffect both ask IsSilent, so a muted
 * character or a passenger makes neither sounds nor effects while the counters keep running.
 */
#include "model/audio/CharacterFootstepSoundComponent.h"

#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/visual/audio/SoundSource.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

void CharacterFootstepSoundComponent::Describe(ClassInfo<CharacterFootstepSoundComponent> &c)
{
	using T = CharacterFootstepSoundComponent;
	c.Base<Component>();
	c.Fields<&T::audioSource, &T::moveFootstepSettings, &T::sprintFootstepSettings, &T::crouchFootstepSettings,
			 &T::crawlFootstepSettings, &T::swimFootstepSettings, &T::sprintStepEffect, &T::landingEffect,
			 &T::soundData, &T::stepDelay, &T::stepThreshold, &T::randomVolumeMin, &T::randomVolumeMax,
			 &T::randomPitchMin, &T::randomPitchMax>();
}

bool CharacterFootstepSoundComponent::MigrateSettings()
{
	// Runs when the old fields have clips and the new ones have none. The copy fills the new ones,
	// so a second call returns false.
	if (soundData.randomAudioClips.empty() || !moveFootstepSettings.soundData.randomAudioClips.empty())
		return false;
	LogWarning(
		"[{}] Migration run to setup old footstep settings to new footstep settings due to codes structure changes",
		DisplayName());
	// The values are matched by position, so their order must follow the members of
	// FootstepSettings.
	moveFootstepSettings = {soundData,       stepDelay,      stepThreshold, randomVolumeMin,
							randomVolumeMax, randomPitchMin, randomPitchMax};
	return true;
}

void CharacterFootstepSoundComponent::PlaySound()
{
	if (!audioSource || IsSilent())
		return;
	const FootstepSettings &settings = CurrentSettings();
	audioSource->clip = settings.soundData.GetRandomedAudioClip();
	audioSource->pitch = App().random.Range(settings.randomPitchMin, settings.randomPitchMax);
	// A random 0.8 at an effects level of 0.5 plays at 0.4.
	audioSource->volume =
		App().random.Range(settings.randomVolumeMin, settings.randomVolumeMax) * AudioManager::SfxLevel();
	audioSource->Play();
}

void CharacterFootstepSoundComponent::EntityUpdate()
{
	const BaseGameEntity &entity = CacheEntity();
	// Switches the update off, so a source assigned later has no effect until the phase is enabled
	// again.
	if (!entity.IsClient() || !audioSource)
		return CacheEntity().SetPhasesEnabled(*this, UpdatePhase, false);
	const AudioManager *audio = AudioManager::Singleton();
	// Set on each update, so that turning effects off also silences a step that is already
	// sounding.
	audioSource->isMuted = audio && !audio->sfxVolumeSetting.IsOn();

	const MovementState state = entity.GetMovementState();
	const bool isSwimming = Has(state, MovementState::IsUnderWater), isGrounded = Has(state, MovementState::IsGrounded);
	// Must come before `airTime` is reset below. Landing after 0.5 seconds plays the effect once,
	// while a drop of 0.2 seconds off a ledge does not. Falling into water resets the time without
	// an effect.
	if (constexpr float shortestFall = 0.3f; isGrounded && !isSwimming && airTime > shortestFall)
		PlayEffect(landingEffect);
	airTime = isGrounded || isSwimming || state == MovementState::None ? 0.0f : airTime + DeltaTime();
	if (!Has(state, MovementState::Forward | MovementState::Backward | MovementState::Left | MovementState::Right))
	{
		// Standing still discards the partial step, so the first sound after setting off comes
		// after a full delay.
		delayCounter = 0.0f;
		return;
	}
	delayCounter += DeltaTime();
	// A delay of 0.4 seconds at a speed multiplier of 2 gives a step every 0.2 seconds.
	if (delayCounter < CurrentSettings().stepDelay / entity.MoveAnimationSpeedMultiplier())
		return;
	// Also reset in the air, so no overdue step sounds at the moment of landing.
	delayCounter = 0.0f;
	if (isGrounded || isSwimming) // a swimmer is hardly ever grounded
		PlaySound();
	// Compares addresses, which works because CurrentSettings returns a reference to a member;
	// returning a copy would break it.
	if (isGrounded && &CurrentSettings() == &sprintFootstepSettings)
		PlayEffect(sprintStepEffect);
}

const FootstepSettings &CharacterFootstepSoundComponent::CurrentSettings() const
{
	// Water goes first, so a sprinting swimmer gets swim sounds and no sprint effect.
	if (Has(CacheEntity().GetMovementState(), MovementState::IsUnderWater))
		return swimFootstepSettings;
	switch (CacheEntity().GetExtraMovementState())
	{
	case ExtraMovementState::IsCrawling:
		return crawlFootstepSettings;
	case ExtraMovementState::IsCrouching:
		return crouchFootstepSettings;
	case ExtraMovementState::IsSprinting:
		return sprintFootstepSettings;
	default:
		return moveFootstepSettings;
	}
}

bool CharacterFootstepSoundComponent::IsSilent() const
{
	return CacheEntity().MuteFootstepSound() || CacheEntity().PassengingVehicleEntity();
}

void CharacterFootstepSoundComponent::PlayEffect(PoolDescriptor *prefab) const
{
	if (!IsSilent())
		PoolSystem::GetInstance(prefab, Position());
}

}
