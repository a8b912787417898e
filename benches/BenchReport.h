#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <unistd.h>
#include <utility>
#include <vector>

namespace Talvaro
{

// The duration of `work` on the wall clock, in seconds.
template <class Work> double Measure(Work &&work)
{
	const auto start = std::chrono::steady_clock::now();
	work();
	return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// This thread's CPU time in seconds, system calls included.
inline double ThreadCpuTime()
{
	timespec time{};
	clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
	return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// The CPU time of all threads in seconds, a software rasterizer's included.
inline double ProcessCpuTime()
{
	return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

// This thread's mean CPU time for one call of `work`, in seconds. Unlike the wall clock, it holds on a busy machine.
template <class Work> double MeasureThreadCpu(Work &&work, int repeats = 1)
{
	const double start = ThreadCpuTime();
	for (int i = 0; i < repeats; ++i)
		work();
	return (ThreadCpuTime() - start) / repeats;
}

// The sample that the given share of the samples stays below, with 0 <= share < 1.
inline double Percentile(std::vector<double> samples, double share)
{
	std::ranges::sort(samples);
	return samples.at(static_cast<std::size_t>(static_cast<double>(samples.size()) * share));
}

inline double Median(std::vector<double> samples)
{
	return Percentile(std::move(samples), 0.5);
}

// Prevents the compiler from optimising away the computation of `value`.
template <class T> void DoNotOptimize(const T &value)
{
	asm volatile("" : : "r,m"(value) : "memory");
}

// Without a display, restarts the program with the same arguments under Xvfb. Exits if that is not installed.
inline void EnsureDisplay(char **argv)
{
	if (std::getenv("DISPLAY"))
		return;
	std::vector<const char *> command = {"xvfb-run", "-a", "-s", "-screen 0 1280x720x24"};
	for (char **argument = argv; *argument; ++argument)
		command.push_back(*argument);
	command.push_back(nullptr);
	execvp(command[0], const_cast<char **>(command.data()));
	std::fprintf(stderr, "%s needs a display, or xvfb-run\n", argv[0]);
	std::exit(1);
}

// The results of one benchmark program. Each is the ratio of two timings from the same run, so that it is comparable
// across machines.
class BenchReport
{
public:
	void Add(const char *name, double ratio, double limit)
	{
		const bool isOk = ratio <= limit;
		std::printf("%-58s %8.3g %8.3g %s\n", name, ratio, limit, isOk ? "ok" : "over");
		std::fflush(stdout);
		allOk &= isOk;
	}

	// Interleaves two pieces of work, so that system noise affects both alike, and reports the median ratio of their
	// CPU times on this thread.
	template <class Work, class Baseline>
	void Compare(const char *name, double limit, Work &&work, Baseline &&baseline, int runs = 31)
	{
		CompareMedians(
			name, limit, [&] { return MeasureThreadCpu(work); }, [&] { return MeasureThreadCpu(baseline); }, runs);
	}

	// Interleaves two measurements, each of which returns its seconds, and reports the median ratio.
	template <class Ours, class Baseline>
	void CompareMedians(const char *name, double limit, Ours &&ours, Baseline &&baseline, int runs = 31)
	{
		std::vector<double> ratios;
		for (int i = 0; i < runs; ++i)
		{
			const double time = ours();
			ratios.push_back(time / baseline());
		}
		Add(name, Median(std::move(ratios)), limit);
	}

	// The exit code: 1 if any ratio is over its limit.
	int Status() const { return allOk ? 0 : 1; }

private:
	bool allOk = true;
};

}
