#pragma once

#include <algorithm>
#include <string>
#include <unordered_map>

namespace Talvaro
{

// A token bucket for each key, such as an account or an address. The tokens are seconds: what is taken comes back in
// real time.
class RateLimiter
{
public:
	// Takes `seconds` from the key's bucket, which holds `burst`. Returns false, and takes nothing, if fewer are left.
	bool Take(const std::string &key, double seconds, double burst, double now)
	{
		std::erase_if(refillTimes, [now](const auto &entry) { return entry.second <= now; });
		const auto bucket = refillTimes.find(key);
		const double refillTime = (bucket == refillTimes.end() ? now : bucket->second) + seconds;
		if (refillTime > now + burst + 1e-3) // for rounding errors
			return false;
		refillTimes[key] = refillTime;
		return true;
	}
	void Refill(const std::string &key) { refillTimes.erase(key); }

private:
	std::unordered_map<std::string, double> refillTimes; // when each bucket is full again; only of those that aren't
};

}
