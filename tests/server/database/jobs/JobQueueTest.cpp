/*
 * Checks the ordering and thread use of the job queue with jobs that carry integer keys and a
 * function to run. Jobs that share a key must run one after another in the order they were added,
 * while others may overlap on up to four threads.
 */
#include "server/database/jobs/JobQueue.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <mutex>
#include <thread>

#include <gmock/gmock.h>

namespace Talvaro::MMO
{

namespace
{

class TestJob : public JobQueue::Job
{
public:
	TestJob(std::initializer_list<JobQueue::Key> keys, std::function<void()> work) : work(std::move(work))
	{
		for (const JobQueue::Key key : keys)
			AddKey(key);
	}

private:
	void Run() override { work(); }
	std::function<void()> work;
};

}

TEST(JobQueue, RunsJobsWithASharedKeyInOrder)
{
	constexpr int keyCount = 7, jobCount = 5000;
	std::vector<int> seen[keyCount]; // unsynchronized: relies on one job per key running at a time
	std::vector<int> added[keyCount];
	std::atomic<int> running = 0, most = 0;
	{
		JobQueue queue(4);
		for (int i = 0; i < jobCount; ++i)
		{
			// For i = 1 the keys are 3 and 5; for i = 0 both are 0. Such a job names its key twice
			// and must not end up waiting for itself.
			const int a = i * 31 % keyCount, b = i * 17 / 3 % keyCount; // sometimes equal
			added[a].push_back(i);
			if (b != a)
				added[b].push_back(i);
			queue.Add(
				std::make_shared<TestJob>(std::initializer_list<JobQueue::Key>{JobQueue::Key(a), JobQueue::Key(b)},
										  [&, a, b, i]
										  {
											  most = std::max(most.load(), ++running);
											  seen[a].push_back(i);
											  if (b != a)
												  seen[b].push_back(i);
											  --running;
										  }));
		}
		queue.Wait();
		for (int key = 0; key < keyCount; ++key)
			EXPECT_EQ(seen[key], added[key]);

		// A blocked job occupies no thread, so all four are available for these.
		std::atomic<bool> mayEnd = false;
		std::atomic<int> free = 0;
		const auto wait = [&]
		{
			while (!mayEnd)
				std::this_thread::sleep_for(std::chrono::milliseconds(1));
		};
		// One of these ten holds key 1 and a thread until mayEnd is set; the other nine wait for
		// the key. The three keyless jobs below set it once all of them run together, so if
		// blocked jobs held threads, Wait would not return.
		for (int i = 0; i < 10; ++i)
			queue.Add(std::make_shared<TestJob>(std::initializer_list<JobQueue::Key>{1}, wait));
		for (int i = 0; i < 3; ++i)
			queue.Add(std::make_shared<TestJob>(std::initializer_list<JobQueue::Key>{},
												[&]
												{
													if (++free == 3)
														mayEnd = true;
													wait();
												}));
		queue.Wait();
	}
	EXPECT_LE(most, 4);
}

}
