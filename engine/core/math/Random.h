#pragma once

#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// Seedable pseudo-random generator (Mersenne Twister), one per peer. Use SecureRandomBytes for values that must be
// unpredictable, such as ids and tokens.
class Random
{
public:
	explicit Random(std::uint64_t seed) : engine(seed) {}
	void Seed(std::uint64_t seed) { engine.seed(seed); }

	float Value() { return Range(0.0f, 1.0f); }
	float Range(float low, float high); // inclusive
	int Range(int low, int high);       // `high` is exclusive; an empty range gives `low`
	Vector3 OnSphere();                 // unit sphere
	Vector3 InSphere();
	Vector2 InCircle();
	Vector2 OnCircle();

	// For tests: overrides the next draws with these values in [0, 1]. The generator resumes afterwards.
	void QueueValues(std::vector<float> values);

private:
	double NextUnit(); // in [0, 1]

	std::mt19937_64 engine;
	std::vector<float> queued; // in reverse order
};

// Cryptographically secure. Thread-safe.
void SecureRandomBytes(void *target, std::size_t count);

}
