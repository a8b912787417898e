#pragma once

#include <cstdint>

namespace Talvaro
{

enum class AnimActionType : std::uint8_t;

// The attack, skill or reload that a character is performing. Every peer keeps its own: the routines of
// CharacterAttackComponent and CharacterSkillComponent write it, and the character's gates and move speed read it.
struct CharacterActionState
{
	static constexpr double ActionDelay = 0.1; // minimum real seconds between the owner's attack or skill requests

	AnimActionType animActionType{};
	bool isAttackingOrUsingSkill = false;
	float moveSpeedRate = 1.0f; // applies while isAttackingOrUsingSkill

	// Starts an action and returns its sequence number.
	std::uint32_t Begin(AnimActionType type, float rate)
	{
		animActionType = type;
		isAttackingOrUsingSkill = true;
		moveSpeedRate = rate;
		return ++sequence;
	}
	// Does nothing if a later action has begun: routines overlap after a respawn, and on clients through jitter.
	void End(std::uint32_t action)
	{
		if (action == sequence)
			Clear();
	}
	void Clear()
	{
		animActionType = {};
		isAttackingOrUsingSkill = false;
	}

	// Rate limit of the owner's requests. `now` is unscaled time.
	bool IsRequestDue(double now) const { return now - lastActionTime >= ActionDelay; }
	bool TryRequest(double now)
	{
		if (!IsRequestDue(now))
			return false;
		lastActionTime = now;
		return true;
	}

private:
	std::uint32_t sequence = 0;
	double lastActionTime = -ActionDelay;
};

}
