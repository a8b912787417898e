#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "engine/core/async/Routine.h"
#include "server/database/jobs/JobQueue.h"

namespace Talvaro::MMO
{

// Work on another thread whose outcome the main loop waits for. This is a handle: the work and what it needs live on
// until it has ended, also when nobody waits any more.
class ThreadedJob
{
public:
	// True once the work has ended. Only then may the rest be read.
	bool IsDone() const { return work->waiters.load(std::memory_order_acquire) == &Work::done; }
	// Whether it failed. That has been logged.
	bool IsError() const { return IsDone() && work->isError; }
	const std::string &Exception() const { return work->error; } // the reason

protected:
	// Who waits; called once, on the thread that ends the work.
	struct Waiter
	{
		std::function<void()> resume;
		Waiter *next;
	};

	class Work : public JobQueue::Job
	{
	public:
		explicit Work(const char *name) : name(name) {}

		// Calls `resume` when the work has ended, or at once.
		void AddWaiter(std::function<void()> resume);

		const char *const name;
		bool isError = false;
		std::string error;

		// In the end `done` takes the place of the waiters: this one write makes result, error and flag known together.
		std::atomic<Waiter *> waiters{nullptr};
		static Waiter done;

	protected:
		virtual void ThreadFunction() = 0;

	private:
		void Run() final;
	};

	explicit ThreadedJob(std::shared_ptr<Work> work) : work(std::move(work)) {}

	// What co_await waits with. `Job` gives the result.
	template <class Job> struct Wait
	{
		const Job &job;
		Detail::RoutineState &state;
		bool await_ready() const { return job.IsDone(); }
		[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
		{
			Detail::RoutineState &waiting = state;
			job.work->AddWaiter(Detail::WaitForCall(waiting));
			Detail::Suspended(waiting);
		}
		auto await_resume() const
		{
			job.Update();
			return job.Result();
		}
	};

	std::shared_ptr<Work> work;
};

}
