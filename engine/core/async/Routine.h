#pragma once

#include <atomic>
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/object/Object.h"

// Routines are C++20 coroutines that run on the main loop:
//
//   Routine BeehiveEntity::Drip()
//   {
//       drip->Play();
//       co_await Seconds{3.0f};
//       isFull = false;
//   }
//
// A routine starts eagerly and runs until its first suspension. The returned handle may be ignored, awaited (the waiter
// resumes in the frame in which the routine finishes) or stopped. An exception is logged and rethrown in every waiter.
//
// A Routine or Task that is a method of a component is owned by it: it is cancelled silently when the component's
// object is deactivated or destroyed, or by StopRoutines. So is a method of a helper class that names its component
// with `const Component &RoutineOwner() const`. Any other is owned by the peer and outlives the object that started it,
// so it must hold a Ref, never `this`, across a suspension. Take arguments by value: references are not copied into the
// coroutine frame. Nor are a lambda's captures, so a capturing lambda does not compile as a coroutine.
namespace Talvaro
{

class Application;
class Component;

// Awaitables.
struct NextFrame
{
};
struct Seconds // scaled game time
{
	float seconds;
};
struct RealSeconds
{
	double seconds;
};
struct Milliseconds // real time; 0 or less does not suspend
{
	std::int64_t milliseconds;
};

namespace Detail
{

// Reference-counted state of a coroutine. It outlives the coroutine frame while a handle or waiter holds it.
struct RoutineState
{
	std::coroutine_handle<> frame;
	Application *app = nullptr;
	Component *owner = nullptr;                        // set while linked into the owner's list
	RoutineState *next = nullptr, *previous = nullptr; // intrusive list of the owner's or the peer's routines
	RoutineState **head = nullptr;
	std::vector<RoutineState *> waiters; // each holds a reference
	std::exception_ptr error;
	std::atomic<std::uint32_t> references = 0; // atomic: a worker thread may release the last one
	std::uint32_t waitId = 0;                  // incremented per suspension to detect stale wake-ups
	bool running = false;
	bool done = false;
	bool stopped = false;

	void AddRef() { ++references; }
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
			state->AddRef();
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

void BeginRoutine(RoutineState &state, const Component *owner); // a null owner means the peer
void EndRoutine(RoutineState &state);                           // the result or the exception is already in the state
void StopRoutine(RoutineState &state);
void WaitFrame(RoutineState &state);
void WaitScaled(RoutineState &state, double seconds);
void WaitReal(RoutineState &state, double seconds);
void WaitFor(RoutineState &state, RoutineState &other);
void RunOnWorker(RoutineState &state, std::function<void()> job, std::shared_ptr<void> keepAlive);
// Suspends until the returned callback is invoked. Invoke it exactly once, from any thread.
std::function<void()> WaitForCallback(RoutineState &state);
void OnSuspended(RoutineState &state); // destroys the frame if it was stopped while executing
void ThrowStopped();

// The first argument of a member coroutine is the object itself.
template <class First, class... Rest> const Component *OwnerOf(const First &first, const Rest &...)
{
	if constexpr (std::is_base_of_v<Component, First>)
		return &first;
	else if constexpr (requires { first.RoutineOwner(); })
		return &first.RoutineOwner();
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

	struct FinalAwaiter
	{
		bool await_ready() noexcept { return false; }
		template <class P> [[gnu::noinline]] void await_suspend(std::coroutine_handle<P> frame) noexcept
		{
			StateRef keepAlive = frame.promise().state;
			frame.destroy();
			EndRoutine(*keepAlive.Get());
		}
		void await_resume() noexcept {}
	};
	FinalAwaiter final_suspend() noexcept { return {}; }
	void unhandled_exception() noexcept { state->error = std::current_exception(); }

	// Generic awaiter: `begin` schedules the wake-up.
	template <class F> struct Awaiter
	{
		RoutineState &state;
		F begin;
		bool ready = false;
		bool await_ready() const { return ready; }
		[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
		{
			RoutineState &waiting = state;
			begin(waiting);
			OnSuspended(waiting);
		}
		void await_resume() const {}
	};
	template <class F> Awaiter(RoutineState &, F, bool = false) -> Awaiter<F>;

	auto await_transform(NextFrame)
	{
		return Awaiter{*state.Get(), [](RoutineState &s) { WaitFrame(s); }};
	}
	auto await_transform(Seconds wait)
	{
		return Awaiter{*state.Get(), [wait](RoutineState &s) { WaitScaled(s, wait.seconds); }};
	}
	auto await_transform(RealSeconds wait)
	{
		// A routine that was stopped while executing must suspend to be destroyed.
		const bool isReady = wait.seconds <= 0.0 && !state->stopped;
		return Awaiter{*state.Get(), [wait](RoutineState &s) { WaitReal(s, wait.seconds); }, isReady};
	}
	auto await_transform(Milliseconds wait)
	{
		return await_transform(RealSeconds{static_cast<double>(wait.milliseconds) / 1000.0});
	}
	// Other types become awaitable by providing `Awaiter Await(RoutineState &) const`.
	template <class T> auto await_transform(T &&awaited) { return awaited.Await(*state.Get()); }
};

// Awaiter that joins another routine.
template <class Result> struct JoinAwaiter
{
	RoutineState &state;
	StateRef other;
	// An empty handle counts as finished. A waiter that was stopped while executing always suspends, to be destroyed.
	bool await_ready() const { return (!other.Get() || other->done) && !state.stopped; }
	[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
	{
		RoutineState &waiting = state;
		if (!waiting.stopped)
			WaitFor(waiting, *other.Get());
		OnSuspended(waiting);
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

// A coroutine without a result. See the top of this file for ownership.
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

	// True once it has finished, thrown or been stopped, and for an empty handle.
	bool IsDone() const { return !state.Get() || state->done; }
	void Stop()
	{
		if (state.Get())
			Detail::StopRoutine(*state.Get());
	}

	// co_await yields true if the routine finished and false if it was stopped.
	Detail::JoinAwaiter<bool> Await(Detail::RoutineState &waiting) const { return {waiting, state}; }

private:
	explicit Routine(Detail::StateRef value) : state(std::move(value)) {}
	Detail::StateRef state;
};

// A coroutine with a result, owned like a Routine. Awaiting one that was stopped throws.
template <class T = void> class Task
{
public:
	struct promise_type : Detail::TaskPromise<T>
	{
		template <class... Args> promise_type(const Args &...args)
		{
			this->state = Detail::StateRef(new Detail::TaskState<T>);
			this->state->frame = std::coroutine_handle<promise_type>::from_promise(*this);
			Detail::BeginRoutine(*this->state.Get(), Detail::OwnerOf(args...));
		}
		Task get_return_object() { return Task(this->state); }
	};

	Task() = default;

	bool IsDone() const { return !state.Get() || state->done; }
	// The result of a finished task. Rethrows the task's exception.
	std::add_lvalue_reference_t<const T> Result() const
		requires(!std::is_void_v<T>)
	{
		if (state->error)
			std::rethrow_exception(state->error);
		if (!static_cast<Detail::TaskState<T> *>(state.Get())->value)
			Detail::ThrowStopped();
		return *static_cast<Detail::TaskState<T> *>(state.Get())->value;
	}

	// co_await yields a copy of the result or rethrows the task's exception.
	Detail::JoinAwaiter<T> Await(Detail::RoutineState &waiting) const { return {waiting, state}; }

private:
	explicit Task(Detail::StateRef value) : state(std::move(value)) {}
	Detail::StateRef state;
};

// co_await OnWorker(job) runs the job on the thread pool and yields its result on the main loop. The job must own its
// data: the routine and its objects may be destroyed before it runs. It can't be cancelled.
template <class F> class OnWorker
{
public:
	using Value = std::invoke_result_t<F>;
	explicit OnWorker(F value) : job(std::move(value)) {}

	auto Await(Detail::RoutineState &waiting)
	{
		struct Awaiter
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
				Detail::OnSuspended(waiting);
			}
			Value await_resume()
			{
				if (outcome->error)
					std::rethrow_exception(outcome->error);
				if constexpr (!std::is_void_v<Value>)
					return std::move(*outcome->value);
			}
		};
		return Awaiter{waiting,
					   std::make_shared<typename Awaiter::Outcome>(typename Awaiter::Outcome{std::move(job), {}})};
	}

private:
	F job;
};

template <class Result> Result Detail::JoinAwaiter<Result>::await_resume() const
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

template <class R> inline constexpr bool isCoroutine = std::is_same_v<R, Routine>;
template <class T> inline constexpr bool isCoroutine<Task<T>> = true;

namespace Detail
{

template <class T> constexpr bool IsClosure()
{
	return std::string_view(__PRETTY_FUNCTION__).find("T = (lambda at ") != std::string_view::npos;
}

// The promise of a lambda. The check is in the constructor, which is instantiated once the closure type is complete.
template <class Promise, class Closure> struct LambdaPromise : Promise
{
	template <class... Args> LambdaPromise(const Args &...args) : Promise(args...)
	{
		static_assert(std::is_empty_v<Closure>, "captures dangle at the first co_await: pass them as arguments");
	}
};

}
}

// The first parameter of a lambda's call operator is its closure.
template <class R, class Closure, class... Args>
	requires(Talvaro::isCoroutine<R> && Talvaro::Detail::IsClosure<std::remove_const_t<Closure>>())
struct std::coroutine_traits<R, Closure &, Args...>
{
	using promise_type = Talvaro::Detail::LambdaPromise<typename R::promise_type, Closure>;
};
