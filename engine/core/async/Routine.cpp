#include "engine/core/async/Routine.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "engine/core/async/RoutineScheduler.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// The worker threads of the process. Jobs that were begun run to their end before the process ends.
class Workers
{
public:
	static Workers &Get()
	{
		static Workers workers;
		return workers;
	}

	void Do(std::function<void()> job)
	{
		{
			const std::lock_guard lock(mutex);
			jobs.push_back(std::move(job));
			if (idle < jobs.size() && threads.size() < most)
				threads.emplace_back([this] { Work(); });
		}
		wake.notify_one();
	}

	~Workers()
	{
		{
			const std::lock_guard lock(mutex);
			isEnding = true;
		}
		wake.notify_all();
		for (std::thread &thread : threads)
			thread.join();
	}

private:
	void Work()
	{
		std::unique_lock lock(mutex);
		while (true)
		{
			++idle;
			wake.wait(lock, [this] { return isEnding || !jobs.empty(); });
			--idle;
			if (jobs.empty())
				return;
			auto job = std::move(jobs.front());
			jobs.pop_front();
			lock.unlock();
			job();
			job = nullptr;
			lock.lock();
		}
	}

	const std::size_t most = std::max(4u, std::thread::hardware_concurrency());
	std::mutex mutex;
	std::condition_variable wake;
	std::deque<std::function<void()>> jobs;
	std::vector<std::thread> threads;
	std::size_t idle = 0;
	bool isEnding = false;
};

}

// --- what coroutines call

namespace Detail
{

void RoutineState::Release()
{
	if (--references == 0)
		delete this;
}

void BeginRoutine(RoutineState &state, const Component *owner)
{
	Application &app = owner ? owner->App() : Application::Current();
	app.GetRoutines().Begin(state, owner);
}

void EndRoutine(RoutineState &state)
{
	state.app->GetRoutines().End(state);
}
void StopRoutine(RoutineState &state)
{
	if (!state.done)
		state.app->GetRoutines().Stop(state);
}
void WaitFrame(RoutineState &state)
{
	state.app->GetRoutines().WaitFrame(state);
}
void WaitScaled(RoutineState &state, double seconds)
{
	state.app->GetRoutines().WaitUntil(state, state.app->clock.Time() + seconds, true);
}
void WaitReal(RoutineState &state, double seconds)
{
	state.app->GetRoutines().WaitUntil(state, state.app->clock.UnscaledTime() + seconds, false);
}
void WaitFor(RoutineState &state, RoutineState &other)
{
	++state.wait;
	state.Hold();
	other.waiters.push_back(&state);
}
void Suspended(RoutineState &state)
{
	state.app->GetRoutines().Suspended(state);
}

void RunOnWorker(RoutineState &state, std::function<void()> job, std::shared_ptr<void> keep)
{
	const std::uint32_t wait = ++state.wait;
	// The state's count is not for other threads: it is held here and let go on the main loop, by way of the peer.
	state.Hold();
	auto wake = state.app->Poster();
	Workers::Get().Do(
		[job = std::move(job), keep = std::move(keep), wake = std::move(wake), held = &state, wait]() mutable
		{
			job();
			job = nullptr;
			wake(
				[held, wait, keep = std::move(keep)](Application *app)
				{
					if (app && !held->done)
						app->GetRoutines().Resume(*held, wait);
					held->Release();
				});
		});
}

std::function<void()> WaitForCall(RoutineState &state)
{
	const std::uint32_t wait = ++state.wait;
	state.Hold();
	return [wake = state.app->Poster(), held = &state, wait] {
		wake([held, wait](Application *app) {
			if (app && !held->done)
				app->GetRoutines().Resume(*held, wait);
			held->Release();
		});
	};
}

void ThrowStopped()
{
	throw std::runtime_error("the task that was waited for was stopped");
}

}

// --- the peer's routines

void Routines::EndAll()
{
	isEnding = true;
	while (peers)
		Stop(*peers);
}

Routines::~Routines()
{
	EndAll();
	for (auto *timers : {&scaledTimers, &realTimers})
		for (const Timer &timer : *timers)
			timer.state->Release();
	for (auto *list : {&nextFrame, &ready})
		for (const Waiting &waiting : *list)
			waiting.state->Release();
}

void Routines::Begin(State &state, const Component *owner)
{
	state.app = &app;
	state.owner = const_cast<Component *>(owner);
	state.running = true;
	if (owner && owner->gone)
	{
		state.done = state.stopped = true; // nothing is left to belong to: it ends at its first wait
		return;
	}
	state.head = owner ? reinterpret_cast<State **>(&state.owner->routines) : &peers;
	state.next = *state.head;
	if (state.next)
		state.next->previous = &state;
	*state.head = &state;
	state.Hold(); // for the list
}

void Routines::Unlink(State &state)
{
	if (!state.head)
		return;
	(state.previous ? state.previous->next : *state.head) = state.next;
	if (state.next)
		state.next->previous = state.previous;
	state.next = state.previous = nullptr;
	state.head = nullptr;
	state.owner = nullptr;
	state.Release();
}

void Routines::WakeWaiters(State &state)
{
	for (State *waiter : std::exchange(state.waiters, {}))
		ready.push_back({waiter, waiter->wait});
}

void Routines::End(State &state)
{
	const Detail::StateRef keep(&state);
	state.done = true;
	state.running = false;
	state.frame = nullptr;
	if (state.error)
	{
		const Component *owner = state.owner;
		try
		{
			std::rethrow_exception(state.error);
		}
		catch (...)
		{
			Detail::ReportCallbackError(owner);
		}
	}
	Unlink(state);
	// Those who wait go on now, inside the frame in which this one ended. One by one, so that a long chain of waits
	// does not fill the stack.
	const bool isOutermost = ready.empty();
	WakeWaiters(state);
	if (isOutermost)
		RunReady();
}

void Routines::RunReady()
{
	for (std::size_t i = 0; i < ready.size(); ++i)
	{
		const Waiting waiting = ready[i];
		Resume(*waiting.state, waiting.wait);
		waiting.state->Release();
	}
	ready.clear();
}

void Routines::Stop(State &state)
{
	if (!state.done)
		Stop(std::vector{Detail::StateRef(&state)});
}

// All of them are over before those who waited for one go on: they may wait for each other.
void Routines::Stop(const std::vector<Detail::StateRef> &states)
{
	for (const Detail::StateRef &state : states)
	{
		state->done = state->stopped = true;
		Unlink(*state.Get());
	}
	for (const Detail::StateRef &state : states)
		if (!state->running)
			Drop(*state.Get());
	// else its frame goes at its next wait, see Suspended
	const bool isOutermost = ready.empty();
	for (const Detail::StateRef &state : states)
		if (isEnding)
			for (State *waiter : std::exchange(state->waiters, {}))
				waiter->Release();
		else
			WakeWaiters(*state.Get());
	if (isOutermost)
		RunReady();
}

void Routines::Drop(State &state)
{
	if (const auto frame = std::exchange(state.frame, nullptr))
		frame.destroy();
}

void Routines::StopAll(Component &owner)
{
	std::vector<Detail::StateRef> all;
	for (State *state = static_cast<State *>(owner.routines); state; state = state->next)
		all.emplace_back(state);
	Stop(all);
}

void Routines::Suspended(State &state)
{
	state.running = false;
	if (state.stopped)
	{
		const Detail::StateRef keep(&state);
		Drop(state);
	}
}

void Routines::Resume(State &state, std::uint32_t wait)
{
	if (state.done || state.wait != wait || !state.frame)
		return;
	const Detail::StateRef keep(&state);
	state.running = true;
	state.frame.resume();
}

void Routines::WaitFrame(State &state)
{
	state.Hold();
	nextFrame.push_back({&state, ++state.wait});
}

void Routines::WaitUntil(State &state, double due, bool scaled)
{
	auto &timers = scaled ? scaledTimers : realTimers;
	// What is due before now, or never (a wait of 0 / 0 seconds), would keep the others from their turn.
	const double now = scaled ? app.clock.Time() : app.clock.UnscaledTime();
	if (!(due >= now))
		due = now;
	state.Hold();
	timers.push_back({due, ++order, &state, ++state.wait});
	std::push_heap(timers.begin(), timers.end());
}

void Routines::RunDue(std::vector<Timer> &timers, double now)
{
	const std::uint64_t newest = order; // what begins to wait meanwhile is for the next frame
	while (!timers.empty() && timers.front().due <= now && timers.front().order <= newest)
	{
		const Timer timer = timers.front();
		std::pop_heap(timers.begin(), timers.end());
		timers.pop_back();
		Resume(*timer.state, timer.wait);
		timer.state->Release();
	}
}

void Routines::Run()
{
	for (const Waiting &waiting : std::exchange(nextFrame, {}))
	{
		Resume(*waiting.state, waiting.wait);
		waiting.state->Release();
	}
	RunDue(scaledTimers, app.clock.Time());
	RunDue(realTimers, app.clock.UnscaledTime());
}

}
