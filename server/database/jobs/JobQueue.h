#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <vector>

namespace Talvaro::MMO
{

// A thread pool with per-key ordering. Jobs that share a key run serially in submission order; a job that waits for a
// predecessor does not occupy a thread. A query across keys can instead wait for all earlier jobs.
class JobQueue
{
public:
	using Key = std::uint64_t;

	enum class Ordering
	{
		Keyed,    // waits for earlier jobs with one of its keys
		Detached, // the same, and no barrier waits for it
		Barrier,  // also waits for all earlier Keyed jobs; holds up only later jobs with one of its keys
	};

	class Job
	{
	public:
		virtual ~Job() = default;
		// Call before the job is added.
		void AddKey(Key key) { links.push_back({key}); }
		Ordering ordering = Ordering::Keyed;

	protected:
		// Called on a worker thread. Must not throw.
		virtual void Run() = 0;

	private:
		friend class JobQueue;

		struct Link
		{
			Key key;
			Job *next = nullptr; // the next job with this key
		};

		std::vector<Link> links;
		int dependencyCount = 0; // unfinished predecessors
		Job *nextReady = nullptr;
		Job *older = nullptr, *newer = nullptr; // links of the unfinished Keyed jobs
		std::vector<Job *> barriers;            // wait for this job and all older ones
		std::shared_ptr<Job> self;              // keeps the job alive while it is queued
	};

	explicit JobQueue(int maxThreads) : maxThreads(static_cast<std::size_t>(maxThreads)) {}
	~JobQueue(); // waits for all jobs

	void Add(std::shared_ptr<Job> job);
	// Blocks until all jobs have finished.
	void Wait();
	// The same, but returns false at the deadline.
	bool WaitUntil(std::chrono::steady_clock::time_point deadline);

private:
	struct Tail
	{
		Job *job;
		std::size_t link; // index into the job's links
	};

	void AddReady(Job &job);
	void Finish(Job &job);
	void WorkerLoop();

	const std::size_t maxThreads;
	std::mutex mutex;
	std::condition_variable workAvailable, empty;
	std::unordered_map<Key, Tail> tails; // the most recently added job for each key
	Job *newest = nullptr;               // of the unfinished Keyed jobs
	Job *firstReady = nullptr, *lastReady = nullptr;
	std::size_t count = 0; // unfinished jobs
	std::size_t readyCount = 0, idleThreads = 0;
	std::vector<std::thread> threads;
	bool isStopping = false;
};

}
