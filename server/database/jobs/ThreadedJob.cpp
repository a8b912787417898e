/*
 * Runs the work, turns any exception into a stored error, and then resumes whoever waits. Complete
 * must come last, because the exchange in it is what makes the result and error visible to other
 * threads.
 */
#include "server/database/jobs/ThreadedJob.h"

#include <exception>

#include "engine/core/text/Log.h"

namespace Talvaro::MMO
{

ThreadedJob::Waiter ThreadedJob::Work::done{};

void ThreadedJob::Work::Run()
{
	const int outageRevision = outages.Revision();
	const auto fail = [&](const char *reason)
	{
		isError = true;
		error = reason;
		if (errorKind == DatabaseError::Kind::ConnectionLost)
			outages.ReportLost(outageRevision, outageKind, reason);
		else
			LogError("[ThreadedJob] Error occurs on {}: {}", name, reason);
	};
	try
	{
		ThreadFunction();
		outages.ReportAnswer(outageRevision, outageKind);
	}
	catch (const DatabaseError &exception)
	{
		errorKind = exception.kind;
		fail(exception.what());
	}
	catch (const std::exception &exception)
	{
		fail(exception.what());
	}
	catch (...)
	{
		fail("unknown error");
	}
	Complete();
}

void ThreadedJob::Work::Complete()
{
	for (Waiter *waiter = waiters.exchange(&done, std::memory_order_acq_rel); waiter;)
	{
		const std::unique_ptr<Waiter> current(waiter);
		waiter = current->next;
		current->resume();
	}
}

void ThreadedJob::Work::AddWaiter(std::function<void()> resume)
{
	auto waiter = std::make_unique<Waiter>(Waiter{std::move(resume), waiters.load(std::memory_order_acquire)});
	// A failed exchange reloads next with the current head, so the loop either retries on top of a
	// newer waiter or sees the sentinel. In that case the work is finished, and the continuation
	// runs here on the calling thread.
	while (waiter->next != &done)
		if (waiters.compare_exchange_weak(waiter->next, waiter.get(), std::memory_order_acq_rel))
		{
			waiter.release();
			return;
		}
	waiter->resume();
}

}
