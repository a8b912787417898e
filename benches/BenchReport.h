#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

namespace Talvaro
{

// The duration of `work` in seconds: the minimum of several runs, since system noise only adds time.
template <class Work> double Measure(Work &&work, int runs = 5)
{
	double best = 1e9;
	for (int i = 0; i < runs; ++i)
	{
		const auto start = std::chrono::steady_clock::now();
		work();
		best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
	}
	return best;
}

// This thread's CPU time in seconds, system calls included.
inline double ThreadCpuTime()
{
	timespec time{};
	clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
	return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Prevents the compiler from optimising away the computation of `value`.
template <class T> void DoNotOptimize(const T &value)
{
	asm volatile("" : : "r,m"(value) : "memory");
}

// The results of one benchmark program. Each is the ratio of two timings from the same run, so that it is comparable
// across machines.
class BenchReport
{
public:
	void Add(const char *name, double ratio, double limit)
	{
		const bool isOk = ratio <= limit;
		std::printf("%-58s %8.2f %8.2f %s\n", name, ratio, limit, isOk ? "ok" : "over");
		std::fflush(stdout);
		allOk &= isOk;
	}

	// Interleaves the two, so that system noise affects both alike.
	template <class Work, class Baseline>
	void Compare(const char *name, double limit, Work &&work, Baseline &&baseline, int runs = 15)
	{
		double time = 1e9, baselineTime = 1e9;
		for (int i = 0; i < runs; ++i)
		{
			time = std::min(time, Measure(work, 1));
			baselineTime = std::min(baselineTime, Measure(baseline, 1));
		}
		Add(name, time / baselineTime, limit);
	}

	// The exit code: 1 if any ratio is over its limit.
	int Status() const { return allOk ? 0 : 1; }

private:
	bool allOk = true;
};

}
