/*
 * Vector, quaternion, colour and angle helpers on top of glm, with angles in degrees.
 * Interpolation clamps its fraction to 0 to 1, and near-zero lengths give a zero vector or the
 * identity rotation instead of a division by zero.
 */
#include "engine/core/math/Maths.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

namespace Talvaro
{

namespace
{

float Wrap360(float degrees)
{
	// fmod keeps the sign, so -90 stays -90 and then becomes 270.
	degrees = std::fmod(degrees, 360.0f);
	if (degrees < 0.0f)
		degrees += 360.0f;
	// A tiny negative angle plus 360 can round to exactly 360, which would fall outside the range.
	return degrees >= 360.0f ? 0.0f : degrees + 0.0f; // + 0 turns -0 into 0
}

Quaternion SafeNormalized(const Quaternion &value)
{
	const float length = glm::length(value);
	return length > 1e-12f ? value / length : IdentityRotation;
}

}

Quaternion FromEuler(Vector3 degrees)
{
	const Vector3 half = glm::radians(degrees) * 0.5f;
	const Quaternion x(std::cos(half.x), std::sin(half.x), 0.0f, 0.0f);
	const Quaternion y(std::cos(half.y), 0.0f, std::sin(half.y), 0.0f);
	const Quaternion z(std::cos(half.z), 0.0f, 0.0f, std::sin(half.z));
	// Turns about z first, then x, then y. ToEuler undoes exactly this order, so the two have to
	// change together.
	return y * x * z;
}

Vector3 ToEuler(const Quaternion &rotation)
{
	const Quaternion q = SafeNormalized(rotation);
	// A turn of 90 degrees about x has w = x = 0.707, which gives 1 and so takes the gimbal lock
	// branch.
	const float sinPitch = 2.0f * (q.w * q.x - q.y * q.z);
	Vector3 angles;
	if (std::abs(sinPitch) > 0.99999f)
	{
		// Gimbal lock: roll and yaw share an axis, so yaw takes the whole angle.
		angles = {std::copysign(90.0f, sinPitch), glm::degrees(2.0f * std::atan2(q.y, q.w)), 0.0f};
	}
	else
	{
		angles.x = glm::degrees(std::asin(sinPitch));
		angles.y = glm::degrees(std::atan2(2.0f * (q.w * q.y + q.x * q.z), 1.0f - 2.0f * (q.x * q.x + q.y * q.y)));
		angles.z = glm::degrees(std::atan2(2.0f * (q.w * q.z + q.x * q.y), 1.0f - 2.0f * (q.x * q.x + q.z * q.z)));
	}
	return {Wrap360(angles.x), Wrap360(angles.y), Wrap360(angles.z)};
}

Quaternion LookRotation(Vector3 forward, Vector3 up)
{
	const Vector3 z = Normalized(forward);
	if (z == Zero)
		return IdentityRotation;
	Vector3 x = Normalized(glm::cross(up, z));
	// The substitute for `up` is Up unless the view is nearly vertical; then it is the forward
	// axis, with its sign taken from z.y.
	if (x == Zero) // `forward` is parallel to `up`
		x = Normalized(glm::cross(std::abs(z.y) < 0.9f ? Up : -Forward * std::copysign(1.0f, z.y), z));
	const Vector3 y = glm::cross(z, x);
	return SafeNormalized(glm::quat_cast(glm::mat3(x, y, z)));
}

Quaternion RotateTowards(const Quaternion &from, const Quaternion &to, float maxDegrees)
{
	const float angle = Angle(from, to);
	// With 90 degrees to go and a limit of 30 the fraction is 1/3. Equal rotations return `to`
	// before the division.
	return angle <= maxDegrees ? to : Slerp(from, to, maxDegrees / angle);
}

Vector3 MoveTowards(Vector3 from, Vector3 to, float maxDistance)
{
	const float distance = Distance(from, to);
	// The test for 0 matters when maxDistance is negative, as the first test then fails even for
	// equal points.
	return distance <= maxDistance || distance == 0.0f ? to : from + (to - from) * (maxDistance / distance);
}

float MoveTowards(float from, float to, float maxDistance)
{
	return std::abs(to - from) <= maxDistance ? to : from + std::copysign(maxDistance, to - from);
}

float Lerp(float from, float to, float fraction)
{
	return from + (to - from) * Clamp01(fraction);
}
Vector3 Lerp(Vector3 from, Vector3 to, float fraction)
{
	return from + (to - from) * Clamp01(fraction);
}

Color Lerp(const Color &from, const Color &to, float fraction)
{
	return {Lerp(from.r, to.r, fraction), Lerp(from.g, to.g, fraction), Lerp(from.b, to.b, fraction),
			Lerp(from.a, to.a, fraction)};
}

Quaternion Lerp(const Quaternion &from, const Quaternion &to, float fraction)
{
	fraction = Clamp01(fraction);
	// A quaternion and its negative are the same rotation; flipping the sign makes the blend take
	// the shorter way.
	const Quaternion end = glm::dot(from, to) < 0.0f ? -to : to;
	return SafeNormalized(from * (1.0f - fraction) + end * fraction);
}

Quaternion Slerp(const Quaternion &from, const Quaternion &to, float fraction)
{
	return SafeNormalized(glm::slerp(from, to, Clamp01(fraction)));
}

float Angle(Vector3 from, Vector3 to)
{
	const float length = std::sqrt(glm::dot(from, from) * glm::dot(to, to));
	if (length < 1e-15f)
		return 0.0f;
	// Rounding can push the cosine just past 1, where acos gives NaN.
	return glm::degrees(std::acos(std::clamp(glm::dot(from, to) / length, -1.0f, 1.0f)));
}

float Angle(const Quaternion &from, const Quaternion &to)
{
	// The absolute value treats a quaternion and its negative as equal. The dot product is the
	// cosine of half the angle, hence the factor 2 below.
	const float cosine = std::min(std::abs(glm::dot(SafeNormalized(from), SafeNormalized(to))), 1.0f);
	// acos is imprecise near 1, so angles below about 0.16 degrees count as 0.
	return cosine > 1.0f - 1e-6f ? 0.0f : glm::degrees(2.0f * std::acos(cosine));
}

float DeltaAngle(float from, float to)
{
	// From 350 to 10 gives 20, and from 10 to 350 gives 340, which becomes -20. The result is
	// above -180 and at most 180.
	const float delta = Wrap360(to - from);
	return delta > 180.0f ? delta - 360.0f : delta;
}

float Length(Vector3 value)
{
	return glm::length(value);
}
float Distance(Vector3 a, Vector3 b)
{
	return glm::length(a - b);
}

Vector3 Normalized(Vector3 value)
{
	const float length = glm::length(value);
	return length > 1e-9f ? value / length : Zero;
}

float Clamp01(float value)
{
	// NaN fails the comparison and becomes 0.
	return value > 0.0f ? std::min(value, 1.0f) : 0.0f;
}

float RoundHalfEven(float value)
{
	const float below = std::floor(value);
	const float rest = value - below;
	if (rest != 0.5f)
		return rest < 0.5f ? below : below + 1.0f;
	// Ties go to the even neighbour: 2.5 gives 2, 3.5 gives 4, and -2.5, whose floor is -3, gives
	// -2.
	return std::fmod(below, 2.0f) == 0.0f ? below : below + 1.0f;
}

bool IsFinite(float value)
{
	return std::isfinite(value);
}
bool IsFinite(Vector3 value)
{
	return IsFinite(value.x) && IsFinite(value.y) && IsFinite(value.z);
}
bool IsFinite(const Quaternion &value)
{
	return IsFinite(value.x) && IsFinite(value.y) && IsFinite(value.z) && IsFinite(value.w);
}

}
