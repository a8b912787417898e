#include "server/mmo/central/PasswordQueue.h"

#include <algorithm>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double attemptWindowSeconds = 60.0;
constexpr int maxPreferredAttempts = 5;    // a player may also mistype
constexpr std::size_t maxCountedName = 64; // bytes; a stranger's name may have megabytes
}

std::tuple<int, int, int> PasswordQueue::Entry::Rank() const
{
	const auto isBack = [](int attempts) { return attempts > 1 && attempts <= maxPreferredAttempts; };
	return {*addressAttempts, isBack(*usernameAttempts) ? 0 : *usernameAttempts,
			isBack(*connectionAttempts) ? 0 : *connectionAttempts};
}

void PasswordQueue::Add(ConnectionId connection, const std::string &username, std::function<Routine()> run,
						std::function<void()> refuse)
{
	if (const double now = manager.App().clock.UnscaledTime(); now - windowStart > attemptWindowSeconds)
	{
		windowStart = now;
		attemptsByAddress.clear();
		attemptsByUsername.clear();
		attemptsByConnection.clear();
		for (Entry &entry : waiting)
			Count(entry);
	}
	Count(waiting.emplace_back(Entry{connection, manager.Server()->AddressOf(connection),
									 ToLower(username.substr(0, maxCountedName)), std::move(run), std::move(refuse)}));

	if (running < maxRunning)
		Serve();
	else if (waiting.size() > maxWaiting) // of equals, the oldest: they can try again soon instead of waiting in vain
		Take(std::ranges::max_element(waiting, {}, &Entry::Rank)).refuse();
}

void PasswordQueue::Count(Entry &entry)
{
	entry.addressAttempts = &++attemptsByAddress[entry.address];
	entry.usernameAttempts = &++attemptsByUsername[entry.username];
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
