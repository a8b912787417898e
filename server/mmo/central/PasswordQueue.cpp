/*
 * Queues costly requests by address and runs at most four at a time. Add files a request and
 * starts another Serve if fewer than four are running; each Serve takes requests until none wait.
 * The count in waiting must match the stored requests, because Serve relies on it before TakeNext
 * reads the first address.
 */
#include "server/mmo/central/PasswordQueue.h"

#include <algorithm>
#include <utility>

#include "engine/core/scene/Application.h"

namespace Talvaro::MMO
{

void PasswordQueue::Add(ConnectionId connection, std::function<Routine()> run, std::function<void()> refuse)
{
	const std::string name = manager.Server()->AddressOf(connection);
	auto address = std::ranges::find(addresses, name, &Address::name);
	if (address == addresses.end())
		address = addresses.insert(address, {name, {}});
	const std::ptrdiff_t earlier = std::ranges::count(address->requests, connection, &Request::connection);
	address->requests.push_back(
		{connection, manager.App().clock.UnscaledTime(), earlier, std::move(run), std::move(refuse)});
	++waiting;

	if (running < maxRunning)
		Serve();
	if (waiting <= maxWaiting)
		return;
	// Of equals, minmax_element finds the last.
	address = std::ranges::minmax_element(addresses, {}, [](const Address &each) { return each.requests.size(); }).max;
	const auto surplus = std::ranges::minmax_element(address->requests, {}, &Request::earlier).max;
	// Moved out before the erase, and refused only once the list and the count agree again.
	const Request refused = std::move(*surplus);
	address->requests.erase(surplus);
	if (address->requests.empty())
		addresses.erase(address);
	--waiting;
	refused.refuse();
}

// Needs at least one waiting request. If one address has A1, A2 and B1 from connections A and B,
// this returns A1, leaves B1 before A2 and sends the address to the back.
PasswordQueue::Request PasswordQueue::TakeNext()
{
	std::vector<Request> &requests = addresses.front().requests;
	Request next = std::move(requests.front());
	requests.erase(requests.begin());
	--waiting;
	// What else they ask comes after the others.
	std::ranges::stable_partition(requests, [&](const Request &each) { return each.connection != next.connection; });
	if (requests.empty())
		addresses.pop_front();
	else
		addresses.splice(addresses.end(), addresses, addresses.begin());
	return next;
}

Routine PasswordQueue::Serve()
{
	++running;
	while (waiting > 0)
	{
		// Kept in a local so that the callback and what it captured outlive the wait for its
		// routine.
		const Request request = TakeNext();
		if (manager.Server()->IsConnected(request.connection) &&
			manager.App().clock.UnscaledTime() - request.time < maxWait)
			co_await request.run();
		else
			request.refuse();
	}
	--running;
}

}
