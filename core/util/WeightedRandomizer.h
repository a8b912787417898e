#pragma once

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

#include "engine/core/scene/Application.h"

namespace Talvaro
{

// Weighted random selection (roulette wheel).
template <class T> class WeightedRandomizer
{
public:
	using Weights = std::vector<std::pair<T, int>>;

	int noResultWeight = 0; // weight of picking nothing

	WeightedRandomizer() = default;
	explicit WeightedRandomizer(Weights value) : weights(std::move(value)) {}
	static WeightedRandomizer From(Weights weights) { return WeightedRandomizer(std::move(weights)); }

	bool IsEmpty() const { return weights.empty(); }

	// Returns a default-constructed T if nothing is picked.
	T TakeOne() const
	{
		const Weights sorted = Sort(weights);
		long long sum = 0;
		for (const auto &entry : sorted)
			sum += entry.second;
		const auto end = std::min<long long>(sum + noResultWeight, std::numeric_limits<int>::max());
		int roll = Application::Current().random.Range(0, static_cast<int>(end));
		if (sum == 0 || roll > sum)
			return T{};
		for (const auto &[item, weight] : sorted)
		{
			if (roll < weight)
				return item;
			roll -= weight;
		}
		return sorted.back().first;
	}

	// Stable sort by ascending weight.
	static Weights Sort(Weights weights)
	{
		std::stable_sort(weights.begin(), weights.end(),
						 [](const auto &a, const auto &b) { return a.second < b.second; });
		return weights;
	}

private:
	Weights weights;
};

}
