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

// Places are never given back to the system: a reference may look at its place at any time.
class SlotTable
{
public:
	RefSlot *Take()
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

	void Return(RefSlot *slot)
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
	static SlotTable &table = *new SlotTable; // objects may end after statics do
	return table;
}

}

Object::Object() : slot(Slots().Take()), identity(++lastIdentity)
{
	slot->identity = identity;
}

Object::~Object()
{
	EndReferences();
}

void Object::EndReferences()
{
	if (slot)
		Slots().Return(std::exchange(slot, nullptr));
}

}
