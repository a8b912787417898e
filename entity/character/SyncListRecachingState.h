#pragma once

#include <utility>

#include "engine/core/object/Event.h"
#include "engine/net/wire/RecordList.h"

namespace Talvaro
{

// The last change of a synced list. It is announced at the next update, so that many changes cost one UI refresh.
struct SyncListRecachingState
{
	bool isRecaching = false;
	ListOperation operation = ListOperation::Add;
	int index = 0;

	// Raises the event if a change is pending. Resets first, because a listener may change the list again.
	void Flush(const Event<ListOperation, int> &event)
	{
		if (!isRecaching)
			return;
		const SyncListRecachingState change = std::exchange(*this, {});
		event(change.operation, change.index);
	}
};

}
