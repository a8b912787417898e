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

// A bounded, thread-safe connection pool. Acquire blocks while all connections are in use.
class ConnectionPool
{
public:
	using Factory = std::function<std::unique_ptr<SqlConnection>()>;

	ConnectionPool(Factory open, int maxConnections)
		: open(std::move(open)), slots(static_cast<std::size_t>(maxConnections))
	{
	}
	~ConnectionPool() { Close(); }

	class Lease
	{
	public:
		~Lease() { pool.Release(slot); }
		Lease(const Lease &) = delete;
		Lease &operator=(const Lease &) = delete;
		SqlConnection &operator*() const;
		SqlConnection *operator->() const { return &**this; }

	private:
		friend class ConnectionPool;
		Lease(ConnectionPool &pool, std::size_t slot) : pool(pool), slot(slot) {}
		ConnectionPool &pool;
		const std::size_t slot;
	};

	// Leases a connection. Reentrant: a thread that already holds one gets the same connection, so nested operations
	// join its transaction. Throws DatabaseError if the connection cannot be opened.
	Lease Acquire();

	// Waits for outstanding leases and closes all connections. Acquire throws afterwards.
	void Close();

private:
	struct Slot
	{
		std::unique_ptr<SqlConnection> connection;
		std::thread::id ownerThread;
		int leaseCount = 0; // nested leases held by ownerThread
	};

	std::size_t AcquireSlot();
	void Release(std::size_t slot);

	const Factory open;
	std::mutex mutex;
	std::condition_variable slotReleased;
	std::vector<Slot> slots;
	bool isClosed = false;
};

inline SqlConnection &ConnectionPool::Lease::operator*() const
{
	return *pool.slots[slot].connection;
}

}
