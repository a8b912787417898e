#pragma once

namespace Talvaro
{

class ICharacterEntity;
class IGameEntity;

// Fractions of points that a character has gained or lost and that are not whole yet. Whoever earns them keeps this
// from one run to the next.
struct CharacterRecoveryData
{
	float recoveryingHp = 0.0f;
	float recoveryingMp = 0.0f;
	float recoveryingPirodo = 0.0f;
	float recoveryingFood = 0.0f;
	float recoveryingWater = 0.0f;
	float decreasingHp = 0.0f;
	float decreasingMp = 0.0f;
	float decreasingPirodo = 0.0f;
	float decreasingFood = 0.0f;
	float decreasingWater = 0.0f;

	// Server: moves the whole points into the character and shows them. It may end up above its maximum: call its
	// ValidateRecovery next.
	void Apply(ICharacterEntity &character, IGameEntity *causer);
};

}
