/*
 * Tracks which unfinished jobs each new job must wait for, and runs those with no predecessors
 * left on a pool that grows on demand. Add links a job behind the last holder of each key,
 * WorkerLoop runs ready jobs, and Finish releases their followers. The mutex guards all this
 * shared state but is not held while a job runs.
 */
#include "server/database/jobs/JobQueue.h"

#include <utility>

namespace Talvaro::MMO
{

void JobQueue::Add(std::shared_ptr<Job> added)
{
	Job &job = *added;
	{
		const std::lock_guard lock(mutex);
		job.self = std::move(added);
		++count;
		for (std::size_t i = 0; i < job.links.size();)
		{
			const auto [entry, isFirst] = tails.try_emplace(job.links[i].key, Tail{&job, i});
			Tail &tail = entry->second;
			if (!isFirst && tail.job == &job) // a duplicate key would make the job depend on itself
			{
				// The slot now holds a link that hasn't been examined, so i stays put. Links
				// already entered in tails never move, which keeps the stored indices right.
				job.links[i] = job.links.back();
				job.links.pop_back();
				continue;
			}
			if (!isFirst)
			{
				tail.job->links[tail.link].next = &job;
				tail = {&job, i};
				// Counts links, not predecessors: if one job is the last holder of both keys A and
				// B, this adds 2, and Finish releases twice.
				++job.dependencyCount;
			}
			++i;
		}
		if (job.ordering == Ordering::Keyed)
		{
			job.older = std::exchange(newest, &job);
			if (job.older)
				job.older->newer = &job;
		}
		else if (job.ordering == Ordering::Barrier && newest)
		{
			newest->barriers.push_back(&job);
			++job.dependencyCount;
		}
		if (job.dependencyCount > 0)
			return;
		AddReady(job);
		if (readyCount > idleThreads && threads.size() < maxThreads)
			threads.emplace_back([this] { WorkerLoop(); });
		if (idleThreads == 0)
			return;
	}
	workAvailable.notify_one();
}

void JobQueue::AddReady(Job &job)
{
	(lastReady ? lastReady->nextReady : firstReady) = &job;
	lastReady = &job;
	++readyCount;
}

void JobQueue::Finish(Job &job)
{
	int released = 0;
	const auto release = [&](Job &waiting)
	{
		if (--waiting.dependencyCount > 0)
			return;
		AddReady(waiting);
		++released;
	};
	for (const Job::Link &link : job.links)
		if (link.next)
			release(*link.next);
		else
			tails.erase(link.key);

	if (job.ordering == Ordering::Keyed)
	{
		(job.newer ? job.newer->older : newest) = job.older;
		if (job.older)
			job.older->newer = job.newer;
		// A barrier moves down to the next older unfinished job. Placed on job 3 of 1, 2 and 3, it
		// moves to 2 if 3 finishes first, and is released once none is left.
		for (Job *barrier : job.barriers)
			if (job.older)
				job.older->barriers.push_back(barrier);
			else
				release(*barrier);
	}
	// This thread runs one of the released jobs itself.
	for (; released > 1; --released)
		workAvailable.notify_one();
	if (--count == 0)
		empty.notify_all();
}

void JobQueue::WorkerLoop()
{
	std::unique_lock lock(mutex);
	while (true)
	{
		++idleThreads;
		workAvailable.wait(lock, [this] { return firstReady || isStopping; });
		--idleThreads;
		if (!firstReady)
			return;
		Job &job = *firstReady;
		firstReady = job.nextReady;
		if (!firstReady)
			lastReady = nullptr;
		--readyCount;

		lock.unlock();
		job.Run();
		lock.lock();

		auto self = std::move(job.self);
		Finish(job);
		lock.unlock();
		self = nullptr; // destroy the job outside the lock
		lock.lock();
	}
}

void JobQueue::Wait()
{
	std::unique_lock lock(mutex);
	empty.wait(lock, [this] { return count == 0; });
}

bool JobQueue::WaitUntil(std::chrono::steady_clock::time_point deadline)
{
	std::unique_lock lock(mutex);
	return empty.wait_until(lock, deadline, [this] { return count == 0; });
}

JobQueue::~JobQueue()
{
	Wait();
	{
		const std::lock_guard lock(mutex);
		isStopping = true;
	}
	workAvailable.notify_all();
	for (std::thread &thread : threads)
		thread.join();
}

}
