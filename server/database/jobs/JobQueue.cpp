#include "server/database/jobs/JobQueue.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace Talvaro::MMO
{

void JobQueue::Job::AddKey(Key key)
{
	if (std::find(keys, keys + keyCount, key) != keys + keyCount)
		return; // a duplicate key would make the job depend on itself
	assert(keyCount < maxKeys);
	keys[keyCount++] = key;
}

void JobQueue::Add(std::shared_ptr<Job> added)
{
	Job &job = *added;
	{
		const std::lock_guard lock(mutex);
		job.self = std::move(added);
		++count;
		for (int i = 0; i < job.keyCount; ++i)
		{
			const auto [entry, isFirst] = tails.try_emplace(job.keys[i], Tail{&job, i});
			if (isFirst)
				continue;
			entry->second.job->next[entry->second.key] = &job;
			entry->second = {&job, i};
			++job.dependencyCount;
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
	for (int i = 0; i < job.keyCount; ++i)
		if (Job *next = job.next[i])
			release(*next);
		else
			tails.erase(job.keys[i]);

	if (job.ordering == Ordering::Keyed)
	{
		(job.newer ? job.newer->older : newest) = job.older;
		if (job.older)
			job.older->newer = job.newer;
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
