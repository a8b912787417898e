#include "server/mmo/central/PasswordQueue.h"

#include <algorithm>

#include "engine/core/scene/Application.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double attemptWindowSeconds = 60.0;
constexpr int maxFreeAttempts = 5;   // a player may also mistype
constexpr int maxQuietAttempts = 30; // of an address
}

void PasswordQueue::Add(ConnectionId connection, std::function<Routine()> run, std::function<void()> refuse)
{
	const Endpoint &server = *manager.Server();
	if (const double now = manager.App().clock.UnscaledTime(); now - windowStart > attemptWindowSeconds)
	{
		windowStart = now;
		attemptsByAddress.clear();
		attemptsByConnection.clear();
		std::ranges::for_each(waiting, [this](const Entry &entry) { Count(entry); });
		std::erase_if(turns, [&](const auto &turn) { return !server.IsConnected(turn.first); });
	}
	Count(waiting.emplace_back(Entry{connection, server.AddressOf(connection), std::move(run), std::move(refuse)}));

	if (running < maxRunning)
		Serve();
	if (waiting.size() > maxWaiting)
		Take(std::ranges::max_element(waiting, {}, [this](const Entry &each) { return Rank(each); })).refuse();
}

bool PasswordQueue::IsQuiet(const Entry &entry) const
{
	return attemptsByAddress.at(entry.address) <= maxQuietAttempts;
}

void PasswordQueue::Count(const Entry &entry)
{
	++attemptsByAddress[entry.address];
	++attemptsByConnection[entry.connection];
}

auto PasswordQueue::Rank(const Entry &entry) const -> std::tuple<int, int, Turn>
{
	const int attempts = attemptsByConnection.at(entry.connection);
	const auto turn = turns.find(entry.connection);
	return {std::min(attemptsByAddress.at(entry.address), maxQuietAttempts + 1),
			attempts > maxFreeAttempts ? attempts : 0,
			turn == turns.end() ? Turn(entry.connection, 0) : turn->second};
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
		const auto next = std::ranges::min_element(waiting, {}, [this](const Entry &each) { return Rank(each); });
		const bool isFlood = !IsQuiet(*next);
		if (isFlood && isServingFlood) // and so are all that wait
			break;
		const Entry entry = Take(next);
		if (manager.Server()->IsConnected(entry.connection))
		{
			turns[entry.connection] = {manager.Server()->Connections().back(), ++served};
			isServingFlood |= isFlood;
			co_await entry.run();
			isServingFlood &= !isFlood;
		}
		else
			entry.refuse();
	}
	--running;
}

}
