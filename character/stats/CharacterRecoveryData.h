#pragma once

namespace Talvaro
{

class ICharacterEntity;
class IGameEntity;

// Accumulators for fractional regeneration and drain, kept by their source from one update to the next.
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

	// Server: applies the whole points to the character and shows combat text. Call the character's ValidateRecovery
	// afterwards.
	void Apply(ICharacterEntity &character, IGameEntity *causer);
};

}
