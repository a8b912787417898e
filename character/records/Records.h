#pragma once

#include "character/records/Shared.h"
#include "engine/net/wire/RecordList.h"

namespace Talvaro
{

// A list of shared records: a plain one, or a SyncList on an object of the network. Its places are slot numbers to
// players. Who changes a record in place tells it with Dirty, or nobody hears of it.
template <class T> using Records = RecordList<Shared<T>>;

// Of the first record that matches; -1 for none.
template <class T, class F> int IndexOf(const Records<T> &list, F &&matches)
{
	for (int i = 0; i < list.Count(); ++i)
		if (list[i] && matches(*list[i]))
			return i;
	return -1;
}

}
