#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "server/database/sql/SqlConnection.h"

namespace Talvaro::MMO
{

// A limited number of connections for any number of threads. Who finds none free waits.
class ConnectionPool
{
public:
	using Open = std::function<std::unique_ptr<SqlConnection>()>;

	ConnectionPool(Open open, int most) : open(std::move(open)), places(static_cast<std::size_t>(most)) {}
	~ConnectionPool() { Close(); }

	class Lease
	{
	public:
		~Lease() { pool.GiveBack(place); }
		Lease(const Lease &) = delete;
		Lease &operator=(const Lease &) = delete;
		SqlConnection &operator*() const;
		SqlConnection *operator->() const { return &**this; }

	private:
		friend class ConnectionPool;
		Lease(ConnectionPool &pool, std::size_t place) : pool(pool), place(place) {}
		ConnectionPool &pool;
		const std::size_t place;
	};

	// A connection for as long as the lease lives. A thread that already holds one gets the same again, so that what
	// one operation does by way of another is part of its transaction. Throws a DatabaseError when it can't be opened.
	Lease Take();

	// Waits for what is running and closes all connections. From then on nobody gets one.
	void Close();

private:
	struct Place
	{
		std::unique_ptr<SqlConnection> connection;
		std::thread::id user;
		int uses = 0; // leases of this thread
	};

	std::size_t FindPlace();
	void GiveBack(std::size_t place);

	const Open open;
	std::mutex mutex;
	std::condition_variable change;
	std::vector<Place> places;
	bool isClosed = false;
};

inline SqlConnection &ConnectionPool::Lease::operator*() const
{
	return *pool.places[place].connection;
}

}
