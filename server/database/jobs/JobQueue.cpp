#include "server/database/jobs/JobQueue.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace Talvaro::MMO
{

void JobQueue::Job::AddKey(Key key)
{
	if (std::find(keys, keys + keyCount, key) != keys + keyCount)
		return; // it would wait for itself
	assert(keyCount < mostKeys);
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
			const auto [place, isFirst] = last.try_emplace(job.keys[i], Last{&job, i});
			if (isFirst)
				continue;
			place->second.job->next[place->second.key] = &job;
			place->second = {&job, i};
			++job.waitsFor;
		}
		if (job.waitsFor > 0)
			return;
		AddReady(job);
		if (readyCount > idle && threads.size() < mostThreads)
			threads.emplace_back([this] { Work(); });
		if (idle == 0)
			return;
	}
	wake.notify_one();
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
	for (int i = 0; i < job.keyCount; ++i)
		if (Job *next = job.next[i])
		{
			if (--next->waitsFor == 0)
			{
				AddReady(*next);
				++released;
			}
		}
		else
			last.erase(job.keys[i]);
	// This thread takes one of them itself.
	for (; released > 1; --released)
		wake.notify_one();
	if (--count == 0)
		empty.notify_all();
}

void JobQueue::Work()
{
	std::unique_lock lock(mutex);
	while (true)
	{
		++idle;
		wake.wait(lock, [this] { return firstReady || isEnding; });
		--idle;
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
		self = nullptr; // what it owns goes without holding up others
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
		isEnding = true;
	}
	wake.notify_all();
	for (std::thread &thread : threads)
		thread.join();
}

}
