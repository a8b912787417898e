#pragma once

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

// Runs jobs on a few threads. Jobs with a key in common run one after the other, in the order in which they were added;
// one that has to wait for another keeps no thread busy meanwhile.
class JobQueue
{
public:
	using Key = std::uint64_t;

	class Job
	{
	public:
		virtual ~Job() = default;
		// Before it is added; at most three different ones.
		void AddKey(Key key);

	protected:
		// On a thread of the queue. Must not throw.
		virtual void Run() = 0;

	private:
		friend class JobQueue;
		static constexpr int mostKeys = 3;

		Key keys[mostKeys] = {};
		Job *next[mostKeys] = {}; // the following job with this key
		int keyCount = 0;
		int waitsFor = 0; // other jobs that must end first
		Job *nextReady = nullptr;
		std::shared_ptr<Job> self; // while the queue has it
	};

	explicit JobQueue(int mostThreads) : mostThreads(static_cast<std::size_t>(mostThreads)) {}
	~JobQueue(); // waits for all jobs

	void Add(std::shared_ptr<Job> job);
	// Returns when no job is left.
	void Wait();

private:
	struct Last
	{
		Job *job;
		int key; // its number there
	};

	void AddReady(Job &job);
	void Finish(Job &job);
	void Work();

	const std::size_t mostThreads;
	std::mutex mutex;
	std::condition_variable wake, empty;
	std::unordered_map<Key, Last> last; // the latest job with a key
	Job *firstReady = nullptr, *lastReady = nullptr;
	std::size_t count = 0; // of jobs that haven't ended
	std::size_t readyCount = 0, idle = 0;
	std::vector<std::thread> threads;
	bool isEnding = false;
};

}
