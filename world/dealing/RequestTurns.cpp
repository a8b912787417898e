#include "world/dealing/RequestTurns.h"

#include <algorithm>

#include "core/game/GameMessage.h"

namespace Talvaro
{

namespace
{

// In seconds.
constexpr double maxRequestWait = 300.0;
constexpr double turnDuration = 5.0;

}

GameMessage RequestTurns::Check(const std::string &asker, double endTime, double now)
{
	std::erase_if(askers, [now](const auto &entry) { return now > entry.second.nextTime + maxRequestWait; });
	const Asker &own = askers[asker];
	if (now < own.nextTime)
		return GameMessage::TooManyRequests;
	if (asker != next && now < turnEndTime && own.requests >= askers[next].requests)
		return GameMessage::CharacterIsInAnotherDeal;
	next = asker;
	turnEndTime = now < endTime + Pause ? now + turnDuration : now;
	return now < turnEndTime ? GameMessage::CharacterIsInAnotherDeal : GameMessage::None;
}

void RequestTurns::Open(const std::string &asker, double now)
{
	++askers[asker].requests;
	askers[asker].nextTime = now;
}

void RequestTurns::Decline(const std::string &asker, double now)
{
	Asker &own = askers[asker];
	own.wait = std::clamp(4.0 * own.wait, 5.0, maxRequestWait); // 5, 20, 80, 300 s
	own.nextTime = now + own.wait;
}

}
