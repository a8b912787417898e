#pragma once

#include <functional>
#include <list>
#include <string>
#include <tuple>
#include <unordered_map>

#include "engine/core/async/Routine.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro::MMO
{

// A bounded priority queue for requests that hash a password, which takes a tenth of a second. Whoever has asked least
// goes first, by address, then by user name, then by connection, and whoever has asked most is shed first. A flood of
// guesses therefore delays only its sender.
//
// The next few requests go before all first ones. A player whom a flood from their own address has shed thereby gets in
// when they try again; a flood from ever new connections only has first requests.
class PasswordQueue
{
public:
	static constexpr int maxRunning = 2;
	static constexpr std::size_t maxWaiting = 128;

	explicit PasswordQueue(NetworkManager &manager) : manager(manager) {}

	// Calls one of the two, now or later. `refuse` is called if there is no room or the connection has ended.
	void Add(ConnectionId connection, const std::string &username, std::function<Routine()> run,
			 std::function<void()> refuse);

	const Component &RoutineOwner() const { return manager; }

private:
	struct Entry
	{
		ConnectionId connection;
		std::string address, username;
		std::function<Routine()> run;
		std::function<void()> refuse;
		// In the tables below.
		const int *addressAttempts = nullptr, *usernameAttempts = nullptr, *connectionAttempts = nullptr;

		std::tuple<int, int, int> Rank() const;
	};

	void Count(Entry &entry);
	Entry Take(std::list<Entry>::iterator entry);
	Routine Serve();

	NetworkManager &manager;
	std::list<Entry> waiting; // oldest first
	int running = 0;

	// Counted in fixed windows of time.
	double windowStart = 0.0;
	std::unordered_map<std::string, int> attemptsByAddress, attemptsByUsername;
	std::unordered_map<ConnectionId, int> attemptsByConnection;
};

}
