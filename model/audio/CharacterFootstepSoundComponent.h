#pragma once

#include "core/actors/CharacterSounds.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class PoolDescriptor;
class SoundSource;

// Plays step sounds on a timer while the entity moves, and raises dust. It disables itself on a dedicated server and
// without a sound source.
class CharacterFootstepSoundComponent : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<CharacterFootstepSoundComponent> &c);

	Ref<SoundSource> audioSource;
	FootstepSettings moveFootstepSettings, sprintFootstepSettings, crouchFootstepSettings, crawlFootstepSettings,
		swimFootstepSettings;
	Ref<PoolDescriptor> sprintStepEffect, landingEffect; // templates, played at the feet

	// Moves the older flat fields into `moveFootstepSettings`, unless that has clips. Returns whether it did.
	bool MigrateSettings();
	// Plays one step of the current kind of movement. Silent while riding or muted by a buff.
	void PlaySound();

	void EntityAwake() override { MigrateSettings(); }
	void EntityUpdate() override;

private:
	const FootstepSettings &CurrentSettings() const;
	bool IsSilent() const;
	void PlayEffect(PoolDescriptor *prefab) const;

	// The older flat fields, read only by MigrateSettings.
	FootstepSoundData soundData;
	float stepDelay = 0.35f, stepThreshold = 0.1f;
	float randomVolumeMin = 0.75f, randomVolumeMax = 1.0f, randomPitchMin = 0.75f, randomPitchMax = 1.0f;

	float delayCounter = 0.0f; // seconds since the last step
	float airTime = 0.0f;
};

}
