#include "server/database/sql/ConnectionPool.h"

#include <algorithm>

#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

std::size_t ConnectionPool::FindPlace()
{
	const auto self = std::this_thread::get_id();
	std::unique_lock lock(mutex);
	for (std::size_t i = 0; i < places.size(); ++i)
		if (places[i].uses > 0 && places[i].user == self)
		{
			++places[i].uses;
			return i;
		}

	std::size_t found = places.size();
	change.wait(lock,
				[&]
				{
					for (std::size_t i = 0; i < places.size(); ++i)
						if (places[i].uses == 0 && (found == places.size() || places[i].connection))
							found = i; // an open one when there is any
					return isClosed || found < places.size();
				});
	if (isClosed)
		throw DatabaseError("The database is closed");
	places[found].uses = 1;
	places[found].user = self;
	return found;
}

ConnectionPool::Lease ConnectionPool::Take()
{
	const std::size_t index = FindPlace();
	Place &place = places[index]; // this thread's own from here on
	try
	{
		if (place.uses == 1 && place.connection && !place.connection->IsAlive())
			place.connection = nullptr;
		if (!place.connection)
			place.connection = open();
	}
	catch (...)
	{
		GiveBack(index);
		throw;
	}
	return Lease(*this, index);
}

void ConnectionPool::GiveBack(std::size_t place)
{
	const std::lock_guard lock(mutex); // also while notifying: whoever waits may end the pool
	if (--places[place].uses > 0)
		return;
	if (isClosed)
		change.notify_all();
	else
		change.notify_one();
}

void ConnectionPool::Close()
{
	std::unique_lock lock(mutex);
	isClosed = true;
	change.notify_all();
	change.wait(
		lock, [this]
		{ return std::all_of(places.begin(), places.end(), [](const Place &place) { return place.uses == 0; }); });
	for (Place &place : places)
		place.connection = nullptr;
}

}
