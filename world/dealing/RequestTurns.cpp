#include "world/dealing/RequestTurns.h"

#include <algorithm>

#include "core/game/GameMessage.h"

namespace Talvaro
{

namespace
{

// In seconds.
constexpr double maxRequestWait = 300.0;
constexpr double turnDuration = 10.0;

}

GameMessage RequestTurns::Check(const std::string &asker, double endTime, double now)
{
	std::erase_if(askers, [now](const auto &entry) { return now > entry.second.nextTime + maxRequestWait; });
	const Asker &own = askers[asker];
	if (now < own.nextTime)
		return GameMessage::TooManyRequests;
	if (next.empty() || own.requests < askers[next].requests || now > endTime + turnDuration)
		next = asker;
	return next == asker && now >= endTime + Pause ? GameMessage::None : GameMessage::CharacterIsInAnotherDeal;
}

void RequestTurns::Open(const std::string &asker, double now)
{
	next.clear();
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
