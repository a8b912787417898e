#include "server/mmo/central/PasswordQueue.h"

#include <algorithm>

#include "engine/core/scene/Application.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double attemptWindowSeconds = 60.0;

}

void PasswordQueue::Add(ConnectionId connection, std::function<Routine()> run, std::function<void()> refuse)
{
	if (const double now = manager.App().clock.UnscaledTime(); now - windowStart > attemptWindowSeconds)
	{
		windowStart = now;
		attemptsByAddress.clear();
		attemptsByConnection.clear();
		for (Entry &entry : waiting)
			Count(entry);
	}
	Count(waiting.emplace_back(
		Entry{connection, manager.Server()->AddressOf(connection), std::move(run), std::move(refuse)}));

	if (running < maxRunning)
		Serve();
	else if (waiting.size() > maxWaiting) // of equals, minmax_element finds the newest
		Take(std::ranges::minmax_element(waiting, {}, &Entry::Rank).max).refuse();
}

void PasswordQueue::Count(Entry &entry)
{
	entry.addressAttempts = &++attemptsByAddress[entry.address];
	entry.connectionAttempts = &++attemptsByConnection[entry.connection];
}

PasswordQueue::Entry PasswordQueue::Take(std::list<Entry>::iterator entry)
{
	Entry taken = std::move(*entry);
	waiting.erase(entry);
	return taken;
}

Routine PasswordQueue::Serve()
{
	++running;
	while (!waiting.empty())
	{
		const Entry entry = Take(std::ranges::min_element(waiting, {}, &Entry::Rank));
		if (manager.Server()->IsConnected(entry.connection))
			co_await entry.run();
		else
			entry.refuse();
	}
	--running;
}

}
