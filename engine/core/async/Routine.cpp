/*
 * Carries suspended coroutines to their next resumption on the main loop. A co_await raises the
 * state's waitId, takes a reference and leaves an entry in a timer heap, the next-frame list,
 * another routine's waiters or a callback. When the entry comes up, Resume ignores it if the
 * routine is done or the id is stale, and the entry's reference is released. Work on the thread
 * pool reports back through the application's dispatcher. Ending and stopping both unlink a
 * routine from its list and, except during shutdown, move its waiters to `ready`, which the
 * outermost call drains.
 */
#include "engine/core/async/Routine.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "engine/core/async/RoutineScheduler.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

// The process-wide thread pool. Queued jobs finish before the process exits.
class ThreadPool
{
public:
	static ThreadPool &Get()
	{
		static ThreadPool pool;
		return pool;
	}

	void Submit(std::function<void()> job)
	{
		{
			const std::lock_guard lock(mutex);
			jobs.push_back(std::move(job));
			// A woken thread counts as idle until it gets the lock, so idle threads are compared
			// with queued jobs: with one idle and two queued, 1 < 2 starts another thread.
			if (idle < jobs.size() && threads.size() < maxThreads)
				threads.emplace_back([this] { WorkerLoop(); });
		}
		wake.notify_one();
	}

	~ThreadPool()
	{
		{
			const std::lock_guard lock(mutex);
			isShuttingDown = true;
		}
		wake.notify_all();
		for (std::thread &thread : threads)
			thread.join();
	}

private:
	void WorkerLoop()
	{
		std::unique_lock lock(mutex);
		while (true)
		{
			++idle;
			wake.wait(lock, [this] { return isShuttingDown || !jobs.empty(); });
			--idle;
			// An empty queue after the wait means shutdown. While jobs remain, the thread keeps
			// taking them.
			if (jobs.empty())
				return;
			auto job = std::move(jobs.front());
			jobs.pop_front();
			lock.unlock();
			job();
			// Destroys the job's captures before the lock is taken again, since a destructor that
			// submits a job would deadlock.
			job = nullptr;
			lock.lock();
		}
	}

	// hardware_concurrency may return 0 if the count is unknown; the limit is then 4.
	const std::size_t maxThreads = std::max(4u, std::thread::hardware_concurrency());
	std::mutex mutex;
	std::condition_variable wake;
	std::deque<std::function<void()>> jobs;
	std::vector<std::thread> threads;
	std::size_t idle = 0;
	bool isShuttingDown = false;
};

}

// --- Called by the coroutine machinery

namespace Detail
{

void RoutineState::Release()
{
	if (--references == 0)
		delete this;
}

void BeginRoutine(RoutineState &state, const Component *owner)
{
	if (owner && !RoutineScheduler::CanOwn(*owner))
		owner = nullptr;
	Application &app = owner ? owner->App() : Application::Current();
	app.GetRoutineScheduler().Begin(state, owner);
}

void EndRoutine(RoutineState &state)
{
	state.app->GetRoutineScheduler().End(state);
}
void StopRoutine(RoutineState &state)
{
	if (!state.done)
		state.app->GetRoutineScheduler().Stop(state);
}
void WaitFrame(RoutineState &state)
{
	state.app->GetRoutineScheduler().WaitFrame(state);
}
void WaitScaled(RoutineState &state, double seconds)
{
	state.app->GetRoutineScheduler().WaitUntil(state, state.app->clock.Time() + seconds, true);
}
void WaitReal(RoutineState &state, double seconds)
{
	state.app->GetRoutineScheduler().WaitUntil(state, state.app->clock.UnscaledTime() + seconds, false);
}
void WaitFor(RoutineState &state, RoutineState &other)
{
	// The waiter list stores no id: WakeWaiters reads the waiter's current one, which can't change
	// while it is suspended here.
	++state.waitId;
	state.AddRef();
	other.waiters.push_back(&state);
}
void OnSuspended(RoutineState &state)
{
	state.app->GetRoutineScheduler().OnSuspended(state);
}

void RunOnWorker(RoutineState &state, std::function<void()> job, std::shared_ptr<void> keepAlive)
{
	const std::uint32_t waitId = ++state.waitId;
	// The reference is taken here and released on the main loop, through the peer's dispatcher.
	state.AddRef();
	auto wake = state.app->GetDispatcher();
	// Stopping the routine destroys its frame while the job may still run, so keepAlive holds what
	// the job writes to and then travels on with the wake-up.
	ThreadPool::Get().Submit(
		[job = std::move(job), keepAlive = std::move(keepAlive), wake = std::move(wake), held = &state,
		 waitId]() mutable
		{
			job();
			job = nullptr;
			wake(
				[held, waitId, keepAlive = std::move(keepAlive)](Application *app)
				{
					if (app && !held->done)
						app->GetRoutineScheduler().Resume(*held, waitId);
					held->Release();
				});
		});
}

std::function<void()> WaitForCallback(RoutineState &state)
{
	const std::uint32_t waitId = ++state.waitId;
	state.AddRef();
	return [wake = state.app->GetDispatcher(), held = &state, waitId]
	{
		wake(
			[held, waitId](Application *app)
			{
				// Without an application there is nothing to resume, but the reference must still
				// go. It was taken once, hence the rule to invoke the callback exactly once.
				if (app && !held->done)
					app->GetRoutineScheduler().Resume(*held, waitId);
				held->Release();
			});
	};
}

void ThrowStopped()
{
	throw std::runtime_error("the awaited task was stopped");
}

}

// --- RoutineScheduler

void RoutineScheduler::Shutdown()
{
	isShuttingDown = true;
	// Each Stop unlinks the head, which moves the loop on to the next routine.
	while (peerRoutines)
		Stop(*peerRoutines);
}

RoutineScheduler::~RoutineScheduler()
{
	Shutdown();
	for (auto *timers : {&scaledTimers, &realTimers})
		for (const Timer &timer : *timers)
			timer.state->Release();
	for (auto *list : {&nextFrame, &ready})
		for (const Waiting &waiting : *list)
			waiting.state->Release();
}

bool RoutineScheduler::CanOwn(const Component &component)
{
	return component.object != nullptr;
}

void RoutineScheduler::Begin(State &state, const Component *owner)
{
	state.app = &app;
	state.owner = const_cast<Component *>(owner);
	state.running = true;
	if (owner && owner->isDestroying)
	{
		state.done = state.stopped = true; // the owner is destroyed: stop at the first suspension
		return;
	}
	// Points at the list's own head pointer, so that Unlink can update it without knowing whether
	// a component or the peer owns the list.
	state.head = owner ? reinterpret_cast<State **>(&state.owner->routines) : &peerRoutines;
	state.next = *state.head;
	if (state.next)
		state.next->previous = &state;
	*state.head = &state;
	state.AddRef(); // owned by the list
}

void RoutineScheduler::Unlink(State &state)
{
	// Null if the routine was never linked or is already unlinked, as when one that was stopped
	// while executing runs to its end.
	if (!state.head)
		return;
	(state.previous ? state.previous->next : *state.head) = state.next;
	if (state.next)
		state.next->previous = state.previous;
	state.next = state.previous = nullptr;
	state.head = nullptr;
	state.owner = nullptr;
	// May delete the state, so this comes last and callers hold a StateRef.
	state.Release();
}

void RoutineScheduler::WakeWaiters(State &state)
{
	// The references move from the waiter list to `ready`, so none is added or released.
	for (State *waiter : std::exchange(state.waiters, {}))
		ready.push_back({waiter, waiter->waitId});
}

void RoutineScheduler::End(State &state)
{
	const Detail::StateRef keepAlive(&state);
	state.done = true;
	state.running = false;
	// FinalAwaiter has already destroyed the frame; a stale handle must not be resumed or
	// destroyed again.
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
	// Waiters resume in the same frame. The outermost call drains the ready queue, so that a long chain of awaits does
	// not overflow the stack.
	const bool isOutermost = ready.empty();
	WakeWaiters(state);
	if (isOutermost)
		RunReady();
}

void RoutineScheduler::RunReady()
{
	// Resuming may append to `ready` and reallocate it, hence the index and the copy. If C awaits
	// B and B awaits A, the end of A queues B, whose end queues C for the next pass. Clearing only
	// afterwards tells nested calls that they are not the outermost.
	for (std::size_t i = 0; i < ready.size(); ++i)
	{
		const Waiting waiting = ready[i];
		Resume(*waiting.state, waiting.waitId);
		waiting.state->Release();
	}
	ready.clear();
}

void RoutineScheduler::Stop(State &state)
{
	if (!state.done)
		Stop(std::vector{Detail::StateRef(&state)});
}

// Marks all routines as stopped before any waiter resumes, since they may be awaiting each other.
void RoutineScheduler::Stop(const std::vector<Detail::StateRef> &states)
{
	for (const Detail::StateRef &state : states)
	{
		state->done = state->stopped = true;
		Unlink(*state.Get());
	}
	for (const Detail::StateRef &state : states)
		if (!state->running)
			DestroyFrame(*state.Get());
	// A routine that is executing has its frame destroyed at its next suspension; see OnSuspended.
	const bool isOutermost = ready.empty();
	for (const Detail::StateRef &state : states)
		if (isShuttingDown)
			for (State *waiter : std::exchange(state->waiters, {}))
				waiter->Release();
		else
			WakeWaiters(*state.Get());
	if (isOutermost)
		RunReady();
}

void RoutineScheduler::DestroyFrame(State &state)
{
	if (const auto frame = std::exchange(state.frame, nullptr))
		frame.destroy();
}

void RoutineScheduler::StopAll(Component &owner)
{
	// Collected first, because Unlink clears the `next` pointers that this loop follows.
	std::vector<Detail::StateRef> all;
	for (State *state = static_cast<State *>(owner.routines); state; state = state->next)
		all.emplace_back(state);
	Stop(all);
}

void RoutineScheduler::OnSuspended(State &state)
{
	state.running = false;
	// Within await_suspend the coroutine already counts as suspended, so its frame may be
	// destroyed here. An entry it has just scheduled stays behind and is skipped by Resume.
	if (state.stopped)
	{
		const Detail::StateRef keepAlive(&state);
		DestroyFrame(state);
	}
}

void RoutineScheduler::Resume(State &state, std::uint32_t waitId)
{
	if (state.done || state.waitId != waitId || !state.frame)
		return;
	const Detail::StateRef keepAlive(&state);
	state.running = true;
	// Returns at the next suspension or the end, where OnSuspended or End has already cleared
	// `running`.
	state.frame.resume();
}

void RoutineScheduler::WaitFrame(State &state)
{
	// The first wait of a frame records how many older entries precede it. With 3 left from frame
	// 7, waits in frame 8 keep the count at 3, and Run resumes just those.
	if (std::exchange(latestWaitFrame, app.clock.FrameCount()) != app.clock.FrameCount())
		earlierWaits = nextFrame.size();
	state.AddRef();
	nextFrame.push_back({&state, ++state.waitId});
}

void RoutineScheduler::WaitUntil(State &state, double due, bool scaled)
{
	auto &timers = scaled ? scaledTimers : realTimers;
	// Clamp past and NaN due times: they would stay on top of the heap and starve the other timers.
	const double now = scaled ? app.clock.Time() : app.clock.UnscaledTime();
	// Negated because `due >= now` is also false for NaN.
	if (!(due >= now))
		due = now;
	state.AddRef();
	timers.push_back({due, ++order, &state, ++state.waitId});
	std::push_heap(timers.begin(), timers.end());
}

void RoutineScheduler::RunDue(std::vector<Timer> &timers, double now)
{
	const std::uint64_t newest = order; // timers added during this call fire in the next frame
	// A routine that loops on Seconds{0} is due again at once, but its new order exceeds `newest`,
	// which ends the loop. Older due timers sort before it, so none is left behind.
	while (!timers.empty() && timers.front().due <= now && timers.front().order <= newest)
	{
		// Removed before resuming, since the routine may push a new timer into the same heap.
		const Timer timer = timers.front();
		std::pop_heap(timers.begin(), timers.end());
		timers.pop_back();
		Resume(*timer.state, timer.waitId);
		timer.state->Release();
	}
}

void RoutineScheduler::Run()
{
	// Waits that began earlier in this frame stay for the next one.
	const auto dueEnd = latestWaitFrame == app.clock.FrameCount() ? nextFrame.begin() + earlierWaits : nextFrame.end();
	// Copied and erased before resuming: routines that wait again append to `nextFrame`, and
	// WaitFrame must not count the due entries as earlier ones.
	const std::vector<Waiting> due(nextFrame.begin(), dueEnd);
	nextFrame.erase(nextFrame.begin(), dueEnd);
	earlierWaits = 0;
	for (const Waiting &waiting : due)
	{
		Resume(*waiting.state, waiting.waitId);
		waiting.state->Release();
	}
	RunDue(scaledTimers, app.clock.Time());
	RunDue(realTimers, app.clock.UnscaledTime());
}

}
