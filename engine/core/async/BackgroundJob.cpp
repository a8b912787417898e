/*
 * Passes work to one thread and back under a mutex, with `job` as the sign of progress: it stays
 * set while the work is queued or running.
 */
#include "engine/core/async/BackgroundJob.h"

namespace Talvaro
{

BackgroundJob::~BackgroundJob()
{
	if (!worker.joinable())
		return;
	{
		const std::lock_guard lock(mutex);
		isStopping = true;
	}
	changed.notify_all();
	worker.join();
}

void BackgroundJob::Start(std::function<void()> work)
{
	Wait();
	{
		const std::lock_guard lock(mutex);
		job = std::move(work);
	}
	if (!worker.joinable())
		worker = std::thread(&BackgroundJob::Run, this);
	changed.notify_all();
}

void BackgroundJob::Wait()
{
	std::unique_lock lock(mutex);
	changed.wait(lock, [this] { return !job; });
}

bool BackgroundJob::IsDone()
{
	const std::lock_guard lock(mutex);
	return !job;
}

void BackgroundJob::Run()
{
	for (std::unique_lock lock(mutex);;)
	{
		changed.wait(lock, [this] { return job || isStopping; });
		// A job that is still set runs even when stopping, so the destructor's join waits for it.
		if (!job)
			return;
		lock.unlock();
		job();
		lock.lock();
		job = nullptr;
		changed.notify_all();
	}
}

}
