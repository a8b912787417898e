/*
 * Lends a fixed number of lazily opened connections to threads. AcquireSlot claims a slot under
 * the mutex, then Acquire checks or opens its connection outside it, so a slow database doesn't
 * hold up other threads. The Lease gives the slot back through Release, which wakes waiters.
 */
#include "server/database/sql/ConnectionPool.h"

#include <algorithm>

#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

std::size_t ConnectionPool::AcquireSlot()
{
	const auto self = std::this_thread::get_id();
	std::unique_lock lock(mutex);
	for (std::size_t i = 0; i < slots.size(); ++i)
		if (slots[i].leaseCount > 0 && slots[i].ownerThread == self)
		{
			++slots[i].leaseCount;
			return i;
		}

	std::size_t found = slots.size();
	slotReleased.wait(lock,
					  [&]
					  {
						  for (std::size_t i = 0; i < slots.size(); ++i)
							  if (slots[i].leaseCount == 0 && (found == slots.size() || slots[i].connection))
								  found = i; // prefer a slot with an open connection
						  return isClosed || found < slots.size();
					  });
	if (isClosed)
		throw DatabaseError("The database is closed");
	slots[found].leaseCount = 1;
	slots[found].ownerThread = self;
	return found;
}

ConnectionPool::Lease ConnectionPool::Acquire()
{
	const std::size_t index = AcquireSlot();
	Slot &slot = slots[index]; // now exclusive to this thread
	try
	{
		// Only the outermost lease tests the connection; replacing it in a nested one would
		// destroy the one the outer lease uses.
		if (slot.leaseCount == 1 && slot.connection && !slot.connection->IsAlive())
			slot.connection = nullptr;
		if (!slot.connection)
			slot.connection = open();
	}
	catch (...)
	{
		// No Lease exists yet that would do this.
		Release(index);
		throw;
	}
	return Lease(*this, index);
}

void ConnectionPool::Release(std::size_t slot)
{
	const std::lock_guard lock(mutex); // held while notifying: a waiter may destroy the pool
	if (--slots[slot].leaseCount > 0)
		return;
	// Close and AcquireSlot wait on the same condition, so waking one thread could miss Close.
	if (isClosed)
		slotReleased.notify_all();
	else
		slotReleased.notify_one();
}

void ConnectionPool::Close()
{
	std::unique_lock lock(mutex);
	isClosed = true;
	slotReleased.notify_all();
	slotReleased.wait(
		lock, [this]
		{ return std::all_of(slots.begin(), slots.end(), [](const Slot &slot) { return slot.leaseCount == 0; }); });
	for (Slot &slot : slots)
		slot.connection = nullptr;
}

}
