#pragma once

#include <memory>

namespace Talvaro
{

class NetReader;
class NetWriter;

// Character records are shared by reference: several lists, or a character's record and its entity, may hold the same
// one. The reference count is thread-safe but the record is not, so deep-copy it for another thread.
template <class T> using Shared = std::shared_ptr<T>;

// True for null or the type's Empty sentinel. A default-constructed record does not count as empty.
template <class T> bool IsEmpty(const Shared<T> &record)
{
	return !record || record == T::Empty();
}

// Lists and sync fields serialize a shared record by value. Reading allocates a new record.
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
