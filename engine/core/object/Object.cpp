#include "engine/core/object/Object.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace Talvaro
{

namespace
{

std::atomic<std::uint64_t> lastIdentity{0};

// A pool of slots with a free list. Slots are never deallocated, since a Ref may read its slot at any time.
class SlotTable
{
public:
	RefSlot *Acquire()
	{
		const std::lock_guard lock(mutex);
		if (free.empty())
		{
			constexpr std::size_t blockSize = 1024;
			blocks.push_back(std::make_unique<RefSlot[]>(blockSize));
			for (std::size_t i = blockSize; i-- > 0;)
				free.push_back(&blocks.back()[i]);
		}
		RefSlot *slot = free.back();
		free.pop_back();
		return slot;
	}

	void Release(RefSlot *slot)
	{
		slot->identity = 0;
		const std::lock_guard lock(mutex);
		free.push_back(slot);
	}

private:
	std::mutex mutex;
	std::vector<std::unique_ptr<RefSlot[]>> blocks;
	std::vector<RefSlot *> free;
};

SlotTable &Slots()
{
	static SlotTable &table = *new SlotTable; // leaked: objects may outlive static destructors
	return table;
}

}

Object::Object() : slot(Slots().Acquire()), identity(++lastIdentity)
{
	slot->identity = identity;
}

Object::~Object()
{
	InvalidateReferences();
}

void Object::InvalidateReferences()
{
	if (slot)
		Slots().Release(std::exchange(slot, nullptr));
}

}
