#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

class Application;
class Component;

// Schedules the coroutines of one peer: timers in min-heaps, a next-frame list and a ready queue. See Routine.h.
class RoutineScheduler
{
public:
	explicit RoutineScheduler(Application &app) : app(app) {}
	~RoutineScheduler();

	// Resumes due routines in order of due time. Waiters of a routine that finishes resume in the same call.
	void Run();
	void StopAll(Component &owner);
	void Shutdown(); // stops the peer's routines without resuming their waiters
	// The waits that are scheduled, for leak checks.
	std::size_t WaitCount() const { return scaledTimers.size() + realTimers.size() + nextFrame.size() + ready.size(); }

	static bool CanOwn(const Component &component); // false for one that is on no scene object
	void Begin(Detail::RoutineState &state, const Component *owner);
	void End(Detail::RoutineState &state);
	void Stop(Detail::RoutineState &state);
	void OnSuspended(Detail::RoutineState &state);
	void WaitFrame(Detail::RoutineState &state);
	void WaitUntil(Detail::RoutineState &state, double due, bool scaled);
	void Resume(Detail::RoutineState &state, std::uint32_t waitId);

private:
	using State = Detail::RoutineState;
	struct Timer
	{
		double due;
		std::uint64_t order;
		State *state; // holds a reference
		std::uint32_t waitId;
		bool operator<(const Timer &other) const // inverted, so that the earliest is on top of the heap
		{
			return due != other.due ? due > other.due : order > other.order;
		}
	};
	struct Waiting
	{
		State *state; // holds a reference
		std::uint32_t waitId;
	};

	void Stop(const std::vector<Detail::StateRef> &states);
	void Unlink(State &state);
	void DestroyFrame(State &state);
	void RunDue(std::vector<Timer> &timers, double now);
	void RunReady();
	void WakeWaiters(State &state);

	Application &app;
	State *peerRoutines = nullptr; // list of the routines owned by the peer
	std::vector<Timer> scaledTimers, realTimers;
	std::vector<Waiting> nextFrame, ready;
	std::uint64_t latestWaitFrame = 0; // the frame in which `nextFrame` last grew,
	std::size_t earlierWaits = 0;      // and how many of its entries are older than that
	std::uint64_t order = 0;
	bool isShuttingDown = false;
};

}
