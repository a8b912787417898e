#pragma once

#include <functional>
#include <list>
#include <string>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "engine/core/async/Routine.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro::MMO
{

// A bounded priority queue for requests that hash a password, which takes a tenth of a second. The address that has
// asked least goes first, and those that ask on and on are shed first. A flood of guesses therefore delays only its
// sender's address.
//
// There, the connections take turns, the oldest first, and those that ask on and on come last. Whoever connects anew
// for each few guesses thus comes after the players who were there before. All such addresses are equal: from a second
// one, a flood could otherwise always go before the players at the first.
class PasswordQueue
{
public:
	static constexpr int maxRunning = 3;          // only one of them for an address that asks on and on
	static constexpr std::size_t maxWaiting = 30; // a class of pupils logs in at once, and nobody waits for long

	explicit PasswordQueue(NetworkManager &manager) : manager(manager) {}

	// Calls one of the two, now or later. `refuse` is called if there is no room or the connection has ended.
	void Add(ConnectionId connection, std::function<Routine()> run, std::function<void()> refuse);

	const Component &RoutineOwner() const { return manager; }

private:
	struct Entry
	{
		ConnectionId connection;
		std::string address;
		std::function<Routine()> run;
		std::function<void()> refuse;
	};

	using Turn = std::pair<ConnectionId, int>;

	std::tuple<int, int, Turn> Rank(const Entry &entry) const;
	bool IsQuiet(const Entry &entry) const;
	void Count(const Entry &entry);
	Entry Take(std::list<Entry>::iterator entry);
	Routine Serve();

	NetworkManager &manager;
	std::list<Entry> waiting; // oldest first
	int running = 0;
	bool isServingFlood = false;

	// Of connections that have been served: they count as newer than all that existed at that time.
	std::unordered_map<ConnectionId, Turn> turns;
	int served = 0;

	// Counted in fixed windows of time.
	double windowStart = 0.0;
	std::unordered_map<std::string, int> attemptsByAddress;
	std::unordered_map<ConnectionId, int> attemptsByConnection;
};

}
