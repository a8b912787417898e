#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

class Application;
class Component;

// Who waits for what in one peer. See Routine.h for the rules.
class Routines
{
public:
	explicit Routines(Application &app) : app(app) {}
	~Routines();

	// Resumes what is due, in the order of the due times; what ends resumes who waited for it in the same call.
	void Run();
	void StopAll(Component &owner);
	void EndAll(); // the peer's own, when it goes: nobody who waits for them goes on

	void Begin(Detail::RoutineState &state, const Component *owner);
	void End(Detail::RoutineState &state);
	void Stop(Detail::RoutineState &state);
	void Suspended(Detail::RoutineState &state);
	void WaitFrame(Detail::RoutineState &state);
	void WaitUntil(Detail::RoutineState &state, double due, bool scaled);
	void Resume(Detail::RoutineState &state, std::uint32_t wait);

private:
	using State = Detail::RoutineState;
	struct Timer
	{
		double due;
		std::uint64_t order;
		State *state; // counted
		std::uint32_t wait;
		bool operator<(const Timer &other) const // the first due on top of the heap
		{
			return due != other.due ? due > other.due : order > other.order;
		}
	};
	struct Waiting
	{
		State *state; // counted
		std::uint32_t wait;
	};

	void Stop(const std::vector<Detail::StateRef> &states);
	void Unlink(State &state);
	void Drop(State &state); // destroys the frame
	void RunDue(std::vector<Timer> &timers, double now);
	void RunReady();
	void WakeWaiters(State &state);

	Application &app;
	State *peers = nullptr; // routines that belong to the peer
	std::vector<Timer> scaledTimers, realTimers;
	std::vector<Waiting> nextFrame, ready;
	std::uint64_t order = 0;
	bool isEnding = false;
};

}
