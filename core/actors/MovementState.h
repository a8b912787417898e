/*
 * Defines movement flags that combine in one byte, with the operators a scoped enum lacks. Ground,
 * water and jump bits sit beside direction bits, so one value can hold both: Forward | IsGrounded
 * is 1 + 16 = 17.
 */
#pragma once

#include <cstdint>

namespace Talvaro
{

// Bit flags that describe an entity's current movement.
enum class MovementState : std::uint8_t
{
	None = 0,
	Forward = 1,
	Backward = 2,
	Left = 4,
	Right = 8,
	IsGrounded = 16,
	IsUnderWater = 32,
	IsJump = 64,
};

constexpr MovementState operator|(MovementState a, MovementState b)
{
	return static_cast<MovementState>(static_cast<std::uint8_t>(a) | static_cast<std::uint8_t>(b));
}
constexpr MovementState operator&(MovementState a, MovementState b)
{
	return static_cast<MovementState>(static_cast<std::uint8_t>(a) & static_cast<std::uint8_t>(b));
}
constexpr MovementState &operator|=(MovementState &a, MovementState b)
{
	return a = a | b;
}
// True if at least one bit of `flag` is set, not necessarily all; None as `flag` always gives
// false.
constexpr bool Has(MovementState state, MovementState flag)
{
	return (state & flag) != MovementState::None;
}
constexpr MovementState Without(MovementState state, MovementState flag)
{
	return static_cast<MovementState>(static_cast<std::uint8_t>(state) & ~static_cast<std::uint8_t>(flag));
}

enum class ExtraMovementState : std::uint8_t
{
	None = 0,
	IsSprinting = 1,
	IsCrouching = 2,
	IsCrawling = 4,
};

}
