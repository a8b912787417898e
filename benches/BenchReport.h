#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace Talvaro
{

// Seconds that `work` takes: the best of several runs, since everything else on the machine only adds to it.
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

// Keeps the compiler from leaving out what computes `value`.
template <class T> void Use(const T &value)
{
	asm volatile("" : : "r,m"(value) : "memory");
}

// The figures of one program. Each compares two things measured in the same run, so that it means the same everywhere.
class Figures
{
public:
	void Add(const char *name, double ratio, double most)
	{
		const bool isOk = ratio <= most;
		std::printf("%-58s %8.2f %8.2f %s\n", name, ratio, most, isOk ? "ok" : "over");
		std::fflush(stdout);
		areOk &= isOk;
	}

	// The two take turns, so that a slow moment of the machine meets both.
	template <class Work, class Yardstick>
	void Compare(const char *name, double most, Work &&work, Yardstick &&yardstick, int runs = 15)
	{
		double time = 1e9, unit = 1e9;
		for (int i = 0; i < runs; ++i)
		{
			time = std::min(time, Measure(work, 1));
			unit = std::min(unit, Measure(yardstick, 1));
		}
		Add(name, time / unit, most);
	}

	// What main returns.
	int Status() const { return areOk ? 0 : 1; }

private:
	bool areOk = true;
};

}
