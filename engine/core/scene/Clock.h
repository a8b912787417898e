#pragma once

#include <chrono>
#include <cstdint>

namespace Talvaro
{

// The times of one peer, constant within a frame. Nothing but the peer's frames moves them on.
class Clock
{
public:
	static constexpr double PhysicsStep = 0.02;

	// Game time: stands still or runs slower as `scale` says.
	double Time() const { return time; }
	float DeltaTime() const { return delta; }
	// Real time since the peer started.
	double UnscaledTime() const { return unscaledTime; }
	float UnscaledDeltaTime() const { return unscaledDelta; }
	std::uint64_t FrameCount() const { return frames; }
	// How far game time has gone on since the last physics step: 0 to 1 of a step.
	float StepFraction() const { return static_cast<float>(physicsLag <= 0.0 ? 0.0 : physicsLag / PhysicsStep); }

	float Scale() const { return scale; }
	void SetScale(float value) { scale = value < 0.0f ? 0.0f : value; }

	// The wall clock, which tests can set; it then stands still until it is set again.
	std::chrono::system_clock::time_point Now() const { return hasSetNow ? setNow : std::chrono::system_clock::now(); }
	void SetNow(std::chrono::system_clock::time_point value)
	{
		setNow = value;
		hasSetNow = true;
	}

private:
	friend class Application;

	double time = 0.0, unscaledTime = 0.0, physicsLag = 0.0;
	float delta = 0.0f, unscaledDelta = 0.0f, scale = 1.0f;
	std::uint64_t frames = 0;
	std::chrono::system_clock::time_point setNow;
	bool hasSetNow = false;
};

}
