#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace Talvaro
{

// Runs one job at a time beside the main loop, on a thread that starts with the first and stays for the later ones.
// The caller must leave the job's data alone from Start until Wait has returned or IsDone is true.
class BackgroundJob
{
public:
	~BackgroundJob(); // waits

	void Start(std::function<void()> work); // waits for the previous job first
	void Wait();
	bool IsDone();

private:
	void Run();

	std::mutex mutex;
	std::condition_variable changed;
	std::function<void()> job; // empty once it is done
	bool isStopping = false;
	std::thread worker;
};

}
