#pragma once

#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// A source of random numbers that a seed repeats. Each peer has one; what must not be guessed, such as ids and tokens,
// comes from SecureRandomBytes.
class Random
{
public:
	explicit Random(std::uint64_t seed) : engine(seed) {}
	void Seed(std::uint64_t seed) { engine.seed(seed); }

	float Value() { return Range(0.0f, 1.0f); }
	float Range(float low, float high); // both ends included
	int Range(int low, int high);       // high excluded; low for an empty range
	Vector3 OnSphere();                 // radius 1
	Vector3 InSphere();
	Vector2 InCircle();
	Vector2 OnCircle();

	// The next draws of Value and Range (as fractions from 0 to 1), for tests; then the source goes on.
	void Prepare(std::vector<float> fractions);

private:
	double Fraction(); // 0 to 1, both included

	std::mt19937_64 engine;
	std::vector<float> prepared; // last one first
};

// From the system's cryptographic source; may be called from any thread.
void SecureRandomBytes(void *target, std::size_t count);

}
