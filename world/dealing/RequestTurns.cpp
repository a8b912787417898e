#include "world/dealing/RequestTurns.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace Talvaro
{

namespace
{

// In seconds.
constexpr double MaxWait = 300.0;
constexpr double AnswerTime = 4.0; // for a request while somebody else wants to ask
constexpr double TurnDuration = 10.0;

}

bool RequestTurns::MustWait(const std::string &asker, double now) const
{
	const auto found = askers.find(asker);
	return found != askers.end() && now < found->second.time;
}

bool RequestTurns::TryTake(const std::string &asker, double now, const OpenRequest *open)
{
	std::erase_if(askers, [now](const auto &entry) { return now > entry.second.time + MaxWait; });
	Asker &own = askers[asker];
	++own.tries;
	own.time = now;
	const auto rank = [](const Asker &value) { return std::tie(value.refusals, value.tries); };
	if (now < nextEndTime && next != asker && !(rank(own) < rank(askers[next])))
		return false;
	const bool isFree = !open || (!open->asker.empty() && now >= open->time + AnswerTime &&
								  own.refusals <= askers[open->asker].refusals);
	next = asker;
	nextEndTime = isFree ? now : now + TurnDuration;
	return isFree;
}

void RequestTurns::TurnDown(const std::string &asker, double now)
{
	Asker &own = askers[asker];
	own.time = now + std::min(std::exp2(2 * own.refusals++) - 1.0, MaxWait); // 0, 3, 15, 63, 255, 300 s
}

}
