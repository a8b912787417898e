#pragma once

#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

// The coordinate system is left-handed: x right, y up, z forward. Angles are in degrees. Euler angles rotate about z,
// then x, then y; positive pitch (x) looks down and yaw is about y. 2D games use the x-y plane.
namespace Talvaro
{

using Vector2 = glm::vec2;
using Vector3 = glm::vec3;
using Vector4 = glm::vec4;
using Quaternion = glm::quat;
using Matrix4 = glm::mat4;

inline constexpr Vector3 Zero{0.0f, 0.0f, 0.0f};
inline constexpr Vector3 One{1.0f, 1.0f, 1.0f};
inline constexpr Vector3 Up{0.0f, 1.0f, 0.0f};
inline constexpr Vector3 Right{1.0f, 0.0f, 0.0f};
inline constexpr Vector3 Forward{0.0f, 0.0f, 1.0f};
inline constexpr Quaternion IdentityRotation{1.0f, 0.0f, 0.0f, 0.0f}; // w first

// RGBA, each from 0 to 1. In content: "#RRGGBB", "#RRGGBBAA" or an array of numbers.
struct Color
{
	float r = 1.0f, g = 1.0f, b = 1.0f, a = 1.0f;
	bool operator==(const Color &) const = default;
};

Quaternion FromEuler(Vector3 degrees);
Vector3 ToEuler(const Quaternion &rotation); // each in [0, 360)

// The rotation that looks along `forward`, with its up axis as close to `up` as possible. A zero direction gives the
// identity.
Quaternion LookRotation(Vector3 forward, Vector3 up = Up);

// Steps from `from` towards `to` by at most the given amount, without overshooting.
Quaternion RotateTowards(const Quaternion &from, const Quaternion &to, float maxDegrees);
Vector3 MoveTowards(Vector3 from, Vector3 to, float maxDistance);
float MoveTowards(float from, float to, float maxDistance);

// Interpolation. `fraction` is clamped to [0, 1]; rotations take the shortest arc.
float Lerp(float from, float to, float fraction);
Vector3 Lerp(Vector3 from, Vector3 to, float fraction);
Color Lerp(const Color &from, const Color &to, float fraction);
Quaternion Lerp(const Quaternion &from, const Quaternion &to, float fraction); // nlerp
Quaternion Slerp(const Quaternion &from, const Quaternion &to, float fraction);

float Angle(Vector3 from, Vector3 to); // in [0, 180]; 0 if either vector is zero
float Angle(const Quaternion &from, const Quaternion &to);
float DeltaAngle(float from, float to); // shortest signed difference, in (-180, 180]

float Length(Vector3 value);
float Distance(Vector3 a, Vector3 b);
Vector3 Normalized(Vector3 value); // zero stays zero

float Clamp01(float value);
float RoundHalfEven(float value);

bool IsFinite(float value);
bool IsFinite(Vector3 value);
bool IsFinite(const Quaternion &value);

}
