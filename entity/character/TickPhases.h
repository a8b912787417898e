#pragma once

namespace Talvaro
{

// Staggers the ticks of the components of class T, so that thousands of characters that spawn together do not tick in
// the same frame. One for each peer: App().Get<TickPhases<T>>().
template <class T> class TickPhases
{
public:
	// The share of the first interval that the next component waits: fractions in (0, 1] in turn.
	float Next()
	{
		next = (next + Count - 1) % Count;
		return static_cast<float>(next + 1) / Count;
	}

private:
	static constexpr int Count = 32;
	int next = 0;
};

}
