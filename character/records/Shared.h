#pragma once

#include <memory>

namespace Talvaro
{

class NetReader;
class NetWriter;

// Character records are shared by reference: several lists, and a character's record and its entity, may hold the same
// one. The count is safe between threads, the record is not: what goes to another thread is copied by value first.
template <class T> using Shared = std::shared_ptr<T>;

// No record, or the one shared `Empty` of its type. A new record with nothing in it is not empty.
template <class T> bool IsEmpty(const Shared<T> &record)
{
	return !record || record == T::Empty();
}

// How a shared record travels in a list or field: as its values. Reading makes a new one.
template <class T> void Serialize(NetWriter &writer, const Shared<T> &record)
{
	record->Serialize(writer);
}
template <class T> void Serialize(NetReader &reader, Shared<T> &record)
{
	record = std::make_shared<T>();
	record->Deserialize(reader);
}

}
