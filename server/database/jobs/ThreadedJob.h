#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "engine/core/async/Routine.h"
#include "server/database/jobs/JobQueue.h"
#include "server/database/jobs/OutageLog.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

// A handle to work that runs on a worker thread and is awaited by the main thread. The work and its data stay alive
// until it finishes, even if the handle is destroyed.
class ThreadedJob
{
public:
	// True once the work has finished. The result and error are valid only then.
	bool IsDone() const { return work->waiters.load(std::memory_order_acquire) == &Work::done; }
	// Whether the work failed. The error has already been logged; of an unreachable database, only the first one.
	bool IsError() const { return IsDone() && work->isError; }
	const std::string &Exception() const { return work->error; } // the error message
	DatabaseError::Kind ErrorKind() const { return work->errorKind; }

protected:
	// A node in the lock-free stack of continuations. Each is called once, on the thread that finishes the work.
	struct Waiter
	{
		std::function<void()> resume;
		Waiter *next;
	};

	class Work : public JobQueue::Job
	{
	public:
		Work(const char *name, OutageLog &outages) : name(name), outages(outages) {}

		// Calls `resume` when the work finishes, or immediately if it already has.
		void AddWaiter(std::function<void()> resume);

		const char *const name;
		const char *outageKind = name; // see OutageLog::ReportAnswer
		bool isError = false;
		std::string error;
		DatabaseError::Kind errorKind = DatabaseError::Kind::Other;

		// On completion the stack is exchanged for the `done` sentinel. That one release publishes the result and the
		// error.
		std::atomic<Waiter *> waiters{nullptr};
		static Waiter done;

	protected:
		virtual void ThreadFunction() = 0;

	private:
		void Run() final;
		void Complete();

		OutageLog &outages;
	};

	explicit ThreadedJob(std::shared_ptr<Work> work) : work(std::move(work)) {}

	// The awaiter for co_await. `Job` provides the result.
	template <class Job> struct Awaiter
	{
		const Job &job;
		Detail::RoutineState &state;
		bool await_ready() const { return job.IsDone(); }
		[[gnu::noinline]] void await_suspend(std::coroutine_handle<>)
		{
			Detail::RoutineState &waiting = state;
			job.work->AddWaiter(Detail::WaitForCallback(waiting));
			Detail::OnSuspended(waiting);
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
