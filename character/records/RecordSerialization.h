#pragma once

#include <algorithm>
#include <concepts>
#include <limits>
#include <type_traits>
#include <utility>

#include "character/records/Records.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

// Helpers for network serialization of records. One function lists a record's fields for both writing and reading:
//
//   template <class Stream, MaybeConst<CharacterBuff> Record> void Fields(Stream &stream, Record &record)
//   {
//       stream.Packed(record.dataId);
//       stream.Value(record.duration);
//   }
namespace Talvaro
{

// T when reading, const T when writing.
template <class Record, class T>
concept MaybeConst = std::same_as<std::remove_const_t<Record>, T>;

// Reads into a copy and commits it only on success. Fields that are not in the stream keep their values.
template <class Record, class Fields> void ReadAtomically(NetReader &reader, Record &record, Fields &&fields)
{
	Record read = record;
	fields(reader, read);
	if (!reader.HasFailed())
		record = std::move(read);
}

// Length-prefixed lists. `Count` is the type of the prefix; longer lists are truncated to its maximum.

template <class Count, class List, class Write> void WriteList(NetWriter &writer, const List &list, Write &&write)
{
	std::size_t remaining = std::min<std::size_t>(list.size(), std::numeric_limits<Count>::max());
	writer.Value(static_cast<Count>(remaining));
	for (auto entry = list.begin(); remaining > 0; --remaining, ++entry)
		write(*entry);
}
template <class Count, class Read> void ReadList(NetReader &reader, Read &&read)
{
	for (int remaining = reader.Read<Count>(); remaining > 0 && !reader.HasFailed(); --remaining)
		read();
}

template <class Count> void PackedList(NetWriter &writer, const std::vector<std::int32_t> &list)
{
	WriteList<Count>(writer, list, [&](std::int32_t entry) { writer.Packed(entry); });
}
template <class Count> void PackedList(NetReader &reader, std::vector<std::int32_t> &list)
{
	list.clear();
	ReadList<Count>(reader, [&] { list.push_back(reader.ReadPacked<std::int32_t>()); });
}

// A record list including the owner-only fields.
template <class Count, class T> void OwnerRecordList(NetWriter &writer, const Records<T> &list)
{
	WriteList<Count>(writer, list,
					 [&](const Shared<T> &record)
					 {
						 if constexpr (requires { record->Serialize(writer, true); })
							 record->Serialize(writer, true);
						 else
							 record->Serialize(writer);
					 });
}
template <class Count, class T> void OwnerRecordList(NetReader &reader, Records<T> &list)
{
	list.Clear();
	ReadList<Count>(reader, [&] { list.Add(reader.Read<Shared<T>>()); });
}

}
