#pragma once

#include <chrono>
#include <cstdint>

namespace Talvaro
{

// The time of one peer. Only Application::Frame advances it, so it is constant within a frame.
class Clock
{
public:
	static constexpr double PhysicsStep = 0.02;

	// Game time in seconds, multiplied by the time scale.
	double Time() const { return time; }
	float DeltaTime() const { return delta; }
	// Real time since the peer started.
	double UnscaledTime() const { return unscaledTime; }
	float UnscaledDeltaTime() const { return unscaledDelta; }
	std::uint64_t FrameCount() const { return frames; }
	// Game time since the last physics step as a fraction of a step, in [0, 1], for render interpolation.
	float InterpolationAlpha() const
	{
		return static_cast<float>(physicsAccumulator <= 0.0 ? 0.0 : physicsAccumulator / PhysicsStep);
	}

	float Scale() const { return scale; }
	void SetScale(float value) { scale = value < 0.0f ? 0.0f : value; }

	// Wall-clock time. Tests can freeze it with SetNow.
	std::chrono::system_clock::time_point Now() const
	{
		return isNowFrozen ? frozenNow : std::chrono::system_clock::now();
	}
	void SetNow(std::chrono::system_clock::time_point value)
	{
		frozenNow = value;
		isNowFrozen = true;
	}

private:
	friend class Application;

	double time = 0.0, unscaledTime = 0.0, physicsAccumulator = 0.0;
	float delta = 0.0f, unscaledDelta = 0.0f, scale = 1.0f;
	std::uint64_t frames = 0;
	std::chrono::system_clock::time_point frozenNow;
	bool isNowFrozen = false;
};

}
