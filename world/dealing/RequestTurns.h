#pragma once

#include <map>
#include <string>

namespace Talvaro
{

// Decides who may ask a player next, to trade or to join a group, so that nobody keeps them from the others. A player
// has one open request at a time. Whoever is refused because of it gets the next turn, those first who have been turned
// down least and ask least often; after four seconds the open request gives way to them. Whoever is not accepted waits
// before their next request, longer each time.
//
// Askers are told apart by BasePlayerCharacterEntity::AllowanceId. Times are unscaled seconds.
class RequestTurns
{
public:
	struct OpenRequest
	{
		std::string asker; // empty if the player has asked somebody else
		double time = 0.0;
	};

	bool MustWait(const std::string &asker, double now) const;
	// Returns whether the asker may ask now. If not, they may get the next turn.
	bool TryTake(const std::string &asker, double now, const OpenRequest *open);

	void Accept(const std::string &asker) { askers.erase(asker); }
	void TurnDown(const std::string &asker, double now); // also when the request lapsed or was withdrawn

private:
	struct Asker
	{
		int refusals = 0;  // in a row
		int tries = 0;     // since the last accepted request
		double time = 0.0; // of the last try, or the end of the wait
	};

	std::map<std::string, Asker> askers;
	std::string next; // has the turn until nextEndTime
	double nextEndTime = 0.0;
};

}
