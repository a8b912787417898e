#pragma once

#include <cstddef>
#include <functional>
#include <list>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro::MMO
{

// Fair queueing of requests that hash a password, which takes a tenth of a second: addresses take turns, and at each
// address its connections do, the oldest first. If too many wait, the address with most of them loses one, and there
// the connection with most.
class PasswordQueue
{
public:
	static constexpr int maxRunning = 4;
	static constexpr double maxWait = 20.0;        // seconds. A client gives up after 30, and a slow check takes some
	static constexpr std::size_t maxWaiting = 500; // can be served in that time

	explicit PasswordQueue(NetworkManager &manager) : manager(manager) {}

	// Calls one of the two, now or later. `refuse` is called if there is no room or nobody awaits the answer.
	void Add(ConnectionId connection, std::function<Routine()> run, std::function<void()> refuse);

	const Component &RoutineOwner() const { return manager; }

private:
	struct Request
	{
		ConnectionId connection;
		double time;            // of its arrival
		std::ptrdiff_t earlier; // requests of the same connection that waited when this one came
		std::function<Routine()> run;
		std::function<void()> refuse;
	};
	struct Address
	{
		std::string name;
		std::vector<Request> requests; // in the order of their turns; never empty
	};

	Request TakeNext();
	Routine Serve();

	NetworkManager &manager;
	std::list<Address> addresses; // in the order of their turns
	std::size_t waiting = 0;      // requests
	int running = 0;
};

}
