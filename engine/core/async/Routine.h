#pragma once

#include <atomic>
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/object/Object.h"

// Routines are coroutines on the main loop:
//
//   Routine BeehiveEntity::Drip()
//   {
//       drip->Play();
//       co_await Seconds{3.0f};
//       isFull = false;
//   }
//
// One runs at once, inside its caller's step, until its first wait. Calling it is enough; the returned handle may be
// ignored, waited for (co_await, which resumes in the frame in which the other ends) or stopped. What a routine throws
// is logged, and thrown again to whoever waits for it.
//
// A Routine that is a method of a component belongs to it: it ends, without a word, when the component's object is
// deactivated or destroyed, or when the component stops its routines. Any other Routine, and every Task, belongs to the
// peer and outlives the object that started it: it may hold only checked references over a wait, never `this`.
// Arguments are copied into the routine only when taken by value.
namespace Talvaro
{

class Application;
class Component;

// Waits for co_await.
struct NextFrame
{
};
struct Seconds // of game time
{
	float seconds;
};
struct RealSeconds
{
	double seconds;
};
struct Milliseconds // of real time; 0 or less goes on at once
{
	std::int64_t milliseconds;
};

namespace Detail
{

// What is known of a running coroutine; outlives its frame while somebody holds it.
struct RoutineState
{
	std::coroutine_handle<> frame;
	Application *app = nullptr;
	Component *owner = nullptr;                        // while listed with it
	RoutineState *next = nullptr, *previous = nullptr; // the owner's, or the peer's, other routines
	RoutineState **head = nullptr;
	std::vector<RoutineState *> waiters; // counted
	std::exception_ptr error;
	std::atomic<std::uint32_t> references = 0; // a worker may be the last to let go
	std::uint32_t wait = 0;                    // rises with each wait, so that stale wake-ups are recognised
	bool running = false;
	bool done = false;
	bool stopped = false;

	void Hold() { ++references; }
	void Release();
	virtual ~RoutineState() = default;
};

class StateRef
{
public:
	StateRef() = default;
	explicit StateRef(RoutineState *value) : state(value)
	{
		if (state)
			state->Hold();
	}
	StateRef(const StateRef &other) : StateRef(other.state) {}
	StateRef(StateRef &&other) noexcept : state(std::exchange(other.state, nullptr)) {}
	StateRef &operator=(StateRef other) noexcept
	{
		std::swap(state, other.state);
		return *this;
	}
	~StateRef()
	{
		if (state)
			state->Release();
	}
	RoutineState *operator->() const { return state; }
	RoutineState *Get() const { return state; }

private:
	RoutineState *state = nullptr;
};

void BeginRoutine(RoutineState &state, const Component *owner); // owner: none for the peer's own
void EndRoutine(RoutineState &state);                           // frame done: result or error is in the state
void StopRoutine(RoutineState &state);
void WaitFrame(RoutineState &state);
void WaitScaled(RoutineState &state, double seconds);
void WaitReal(RoutineState &state, double seconds);
void WaitFor(RoutineState &state, RoutineState &other);
void RunOnWorker(RoutineState &state, std::function<void()> job, std::shared_ptr<void> keep);
// A wait that ends when the returned function is called: exactly once, from any thread.
std::function<void()> WaitForCall(RoutineState &state);
void Suspended(RoutineState &state); // destroys the frame of one that was stopped while it ran
void ThrowStopped();

// The first argument of a member coroutine is the object itself.
template <class First, class... Rest> const Component *OwnerOf(const First &first, const Rest &...)
{
	if constexpr (std::is_base_of_v<Component, First>)
		return &first;
	else
		return nullptr;
}
inline const Component *OwnerOf()
{
	return nullptr;
}

struct PromiseBase
{
	StateRef state;

	std::suspend_never initial_suspend() noexcept { return {}; }

	struct Final
	{
		bool await_ready() noexcept { return false; }
		template <class P> [[gnu::noinline]] void await_suspend(std::coroutine_handle<P> frame) noexcept
		{
			StateRef keep = frame.promise().state;
			frame.destroy();
			EndRoutine(*keep.Get());
		}
		void await_resume() noexcept {}
	};
	Final final_suspend() noexcept { return {}; }
	void unhandled_exception() noexcept { state->error = std::current_exception(); }

	// One wait: `begin` registers the wake-up.
	template <class F> struct Wait
	{
		RoutineState &state;
		F begin;
		bool ready = false;
		bool await_ready() const { return ready; }
		[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
		{
			RoutineState &waiting = state;
			begin(waiting);
			Suspended(waiting);
		}
		void await_resume() const {}
	};
	template <class F> Wait(RoutineState &, F, bool = false) -> Wait<F>;

	auto await_transform(NextFrame)
	{
		return Wait{*state.Get(), [](RoutineState &s) { WaitFrame(s); }};
	}
	auto await_transform(Seconds wait)
	{
		return Wait{*state.Get(), [wait](RoutineState &s) { WaitScaled(s, wait.seconds); }};
	}
	auto await_transform(RealSeconds wait)
	{
		return Wait{*state.Get(), [wait](RoutineState &s) { WaitReal(s, wait.seconds); }, wait.seconds <= 0.0};
	}
	auto await_transform(Milliseconds wait)
	{
		return await_transform(RealSeconds{static_cast<double>(wait.milliseconds) / 1000.0});
	}
	// Anything else that can be waited for says so with a member `Waiter Await(RoutineState &) const`.
	template <class T> auto await_transform(T &&awaited) { return awaited.Await(*state.Get()); }
};

// Waits for another routine.
template <class Result> struct JoinWait
{
	RoutineState &state;
	StateRef other;
	// What never began is over too. One that was stopped while it runs ends here in any case.
	bool await_ready() const { return (!other.Get() || other->done) && !state.stopped; }
	[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
	{
		RoutineState &waiting = state;
		if (!waiting.stopped)
			WaitFor(waiting, *other.Get());
		Suspended(waiting);
	}
	Result await_resume() const;
};

template <class T> struct TaskState : RoutineState
{
	std::optional<T> value;
};
template <> struct TaskState<void> : RoutineState
{
};

template <class T> struct TaskPromise : PromiseBase
{
	template <class U> void return_value(U &&value)
	{
		static_cast<TaskState<T> *>(state.Get())->value.emplace(std::forward<U>(value));
	}
};
template <> struct TaskPromise<void> : PromiseBase
{
	void return_void() {}
};

}

// A coroutine without a result. See the top of this page for whom it belongs to.

class Routine
{
public:
	struct promise_type : Detail::PromiseBase
	{
		template <class... Args> promise_type(const Args &...args)
		{
			state = Detail::StateRef(new Detail::RoutineState);
			state->frame = std::coroutine_handle<promise_type>::from_promise(*this);
			Detail::BeginRoutine(*state.Get(), Detail::OwnerOf(args...));
		}
		Routine get_return_object() { return Routine(state); }
		void return_void() {}
	};

	Routine() = default;

	// True when it ran to its end, failed or was stopped; also for one that never began.
	bool IsDone() const { return !state.Get() || state->done; }
	void Stop()
	{
		if (state.Get())
			Detail::StopRoutine(*state.Get());
	}

	// co_await gives true when the routine ran to its end and false when it was stopped.
	Detail::JoinWait<bool> Await(Detail::RoutineState &waiting) const { return {waiting, state}; }

private:
	explicit Routine(Detail::StateRef value) : state(std::move(value)) {}
	Detail::StateRef state;
};

// A coroutine with a result for whoever waits for it. Belongs to the peer.
template <class T = void> class Task
{
public:
	struct promise_type : Detail::TaskPromise<T>
	{
		promise_type()
		{
			this->state = Detail::StateRef(new Detail::TaskState<T>);
			this->state->frame = std::coroutine_handle<promise_type>::from_promise(*this);
			Detail::BeginRoutine(*this->state.Get(), nullptr);
		}
		Task get_return_object() { return Task(this->state); }
	};

	Task() = default;

	bool IsDone() const { return !state.Get() || state->done; }
	// Its result once it is done; throws what it threw.
	std::add_lvalue_reference_t<const T> Result() const
		requires(!std::is_void_v<T>)
	{
		if (state->error)
			std::rethrow_exception(state->error);
		if (!static_cast<Detail::TaskState<T> *>(state.Get())->value)
			Detail::ThrowStopped();
		return *static_cast<Detail::TaskState<T> *>(state.Get())->value;
	}

	// co_await gives a copy of the result and throws what the task threw.
	Detail::JoinWait<T> Await(Detail::RoutineState &waiting) const { return {waiting, state}; }

private:
	explicit Task(Detail::StateRef value) : state(std::move(value)) {}
	Detail::StateRef state;
};

// co_await OnWorker(job): runs the job on a worker thread of the process and gives its result on the main loop. The job
// owns what it needs: by the time it runs, the routine and its objects may be gone. It always runs to its end.
template <class F> class OnWorker
{
public:
	using Value = std::invoke_result_t<F>;
	explicit OnWorker(F value) : job(std::move(value)) {}

	auto Await(Detail::RoutineState &waiting)
	{
		struct Wait
		{
			struct Outcome
			{
				F job;
				std::exception_ptr error;
				std::conditional_t<std::is_void_v<Value>, char, std::optional<Value>> value{};
			};
			Detail::RoutineState &state;
			std::shared_ptr<Outcome> outcome;
			bool await_ready() const { return false; }
			[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
			{
				Detail::RoutineState &waiting = state;
				Detail::RunOnWorker(
					waiting,
					[to = outcome.get()]
					{
						try
						{
							if constexpr (std::is_void_v<Value>)
								to->job();
							else
								to->value.emplace(to->job());
						}
						catch (...)
						{
							to->error = std::current_exception();
						}
					},
					outcome);
				Detail::Suspended(waiting);
			}
			Value await_resume()
			{
				if (outcome->error)
					std::rethrow_exception(outcome->error);
				if constexpr (!std::is_void_v<Value>)
					return std::move(*outcome->value);
			}
		};
		return Wait{waiting, std::make_shared<typename Wait::Outcome>(typename Wait::Outcome{std::move(job), {}})};
	}

private:
	F job;
};

template <class Result> Result Detail::JoinWait<Result>::await_resume() const
{
	if (other.Get() && other->error)
		std::rethrow_exception(other->error);
	if constexpr (std::is_same_v<Result, bool>)
	{
		if (auto *task = dynamic_cast<Detail::TaskState<bool> *>(other.Get()))
			return task->value ? *task->value : (ThrowStopped(), false);
		return !other.Get() || !other->stopped;
	}
	else if constexpr (!std::is_void_v<Result>)
	{
		if (!other.Get())
			ThrowStopped();
		auto &value = static_cast<Detail::TaskState<Result> *>(other.Get())->value;
		if (!value)
			Detail::ThrowStopped();
		return *value;
	}
}

}
