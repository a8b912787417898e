#pragma once

#include "core/actors/CharacterSounds.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterEntity;
class SoundSource;

// Plays a random sound each time its character becomes dead, also on a client that first sees them dead.
class CharacterDeathSoundComponent : public BaseGameEntityComponent<BaseCharacterEntity>
{
public:
	static void Describe(ClassInfo<CharacterDeathSoundComponent> &c);

	Ref<SoundSource> audioSource;
	DeathSoundData soundData;
	float volume = 1.0f;

	void PlaySound();
	void EntityUpdate() override;

private:
	bool dirtyIsDead = false;
};

}
