#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace Talvaro
{

// Seconds that `work` takes: the best of several runs, since everything else on the machine only adds to it.
template <class Work> double Seconds(Work &&work, int runs = 5)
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

// The figures of one program. Each compares two things measured in the same run, so that it means the same everywhere.
class Figures
{
public:
	void Add(const char *name, double ratio, double most)
	{
		const bool isOk = ratio <= most;
		std::printf("%-48s %8.2f %8.2f %s\n", name, ratio, most, isOk ? "ok" : "over");
		std::fflush(stdout);
		areOk &= isOk;
	}

	// What main returns.
	int Status() const { return areOk ? 0 : 1; }

private:
	bool areOk = true;
};

}
