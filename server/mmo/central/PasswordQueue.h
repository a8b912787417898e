#pragma once

#include <functional>
#include <list>
#include <string>
#include <unordered_map>
#include <utility>

#include "engine/core/async/Routine.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro::MMO
{

// A bounded priority queue for requests that hash a password, which takes a tenth of a second. Whoever has asked least
// goes first, by address and then by connection, and whoever has asked most is shed first. A flood of guesses therefore
// delays only its sender.
//
// A connection's second request goes before all first ones. A player whom a flood from their own address has shed
// thereby gets in when they try again; a flood from ever new connections has no second requests.
class PasswordQueue
{
public:
	static constexpr int maxRunning = 2;
	static constexpr std::size_t maxWaiting = 256;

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
		const int *addressAttempts = nullptr, *connectionAttempts = nullptr; // in the tables below

		std::pair<int, int> Rank() const
		{
			return {*addressAttempts, *connectionAttempts == 2 ? 0 : *connectionAttempts};
		}
	};

	void Count(Entry &entry);
	Entry Take(std::list<Entry>::iterator entry);
	Routine Serve();

	NetworkManager &manager;
	std::list<Entry> waiting; // oldest first
	int running = 0;

	// Counted in fixed windows of time.
	double windowStart = 0.0;
	std::unordered_map<std::string, int> attemptsByAddress;
	std::unordered_map<ConnectionId, int> attemptsByConnection;
};

}
