#pragma once

#include "character/records/Shared.h"
#include "engine/net/wire/RecordList.h"

namespace Talvaro
{

// A list of shared records: a plain list, or a SyncList on a network object. Indices are the slot numbers that the
// player sees. After modifying a record in place, call Dirty so that listeners and clients are notified.
template <class T> using Records = RecordList<Shared<T>>;

// The index of the first matching record, or -1.
template <class T, class F> int IndexOf(const Records<T> &list, F &&matches)
{
	for (int i = 0; i < list.Count(); ++i)
		if (list[i] && matches(*list[i]))
			return i;
	return -1;
}

}
