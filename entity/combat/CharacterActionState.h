#pragma once

#include <algorithm>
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

	// Starts an action and returns its sequence number.
	std::uint32_t Begin(AnimActionType type, float rate)
	{
		animActionType = type;
		isAttackingOrUsingSkill = true;
		moveSpeedRate = rate;
		return ++sequence;
	}
	// Does nothing if a later action has begun: routines overlap after a respawn, and on clients through jitter. The
	// action's time may not be up yet, see RequestLead.
	void End(std::uint32_t action, double endOfTime)
	{
		if (action != sequence)
			return;
		Clear();
		busyUntil = endOfTime;
	}
	void Clear()
	{
		animActionType = {};
		isAttackingOrUsingSkill = false;
	}

	// `now` is unscaled time, here and below. An action counts from the end of the one before.
	double StartTime(double now) const { return std::max(now, busyUntil); }
	// Applies until the action's time is up.
	float MoveSpeedRate(double now) const { return isAttackingOrUsingSkill || now < busyUntil ? moveSpeedRate : 1.0f; }

	// Rate limit of the owner's requests.
	bool IsRequestDue(double now) const { return now - lastActionTime >= ActionDelay; }
	bool TryRequest(double now)
	{
		if (!IsRequestDue(now))
			return false;
		lastActionTime = now;
		return true;
	}
	double TimeSinceRequest(double now) const { return now - lastActionTime; }

private:
	std::uint32_t sequence = 0;
	float moveSpeedRate = 1.0f;
	// Unscaled times.
	double lastActionTime = -ActionDelay;
	double busyUntil = 0.0;
};

}
