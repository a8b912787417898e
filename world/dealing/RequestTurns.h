#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace Talvaro
{

enum class GameMessage : std::uint8_t;

// Decides who may ask a player next, to trade or to join a group. One request is open at a time. Of those who were
// refused in the last five seconds, the one with the fewest requests in vain comes first. Only a declined asker has to
// wait, longer each time.
//
// Askers are told apart by BasePlayerCharacterEntity::AllowanceId. Times are unscaled seconds.
class RequestTurns
{
public:
	// Between a request that ended without an answer and the next one. The answer may be under way, and would count for
	// the wrong request.
	static constexpr double Pause = 0.5;

	// None, or why the asker may not ask now. `endTime` is when the last request or trade has ended, or will.
	GameMessage Check(const std::string &asker, double endTime, double now);

	void Open(const std::string &asker, double now);
	void Accept(const std::string &asker) { askers.erase(asker); }
	void Decline(const std::string &asker, double now);

private:
	struct Asker
	{
		int requests = 0;      // since the last one that was accepted
		double wait = 0.0;     // after the last decline
		double nextTime = 0.0; // when that wait ends, or the last request began
	};

	std::map<std::string, Asker> askers;
	std::string next;         // comes first after the present request
	double turnEndTime = 0.0; // if they don't ask again until then, anybody may
};

}
