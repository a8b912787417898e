#pragma once

#include <memory>

namespace Talvaro
{

// Character records are shared by reference: several lists, and a character's record and its entity, may hold the same
// one. The count is safe between threads, the record is not: what goes to another thread is copied by value first.
template <class T> using Shared = std::shared_ptr<T>;

// No record, or the one shared `Empty` of its type. A new record with nothing in it is not empty.
template <class T> bool IsEmpty(const Shared<T> &record)
{
	return !record || record == T::Empty();
}

}
