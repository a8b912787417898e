#pragma once

#include <algorithm>
#include <concepts>
#include <limits>
#include <type_traits>
#include <utility>

#include "character/records/Records.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

// For sources of records that travel. Each lists its fields once, for both ways:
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

// The whole record, or nothing of it when the bytes end too soon. What they leave out keeps its value.
template <class Record, class Fields> void ReadWhole(NetReader &reader, Record &record, Fields &&fields)
{
	Record read = record;
	fields(reader, read);
	if (!reader.HasFailed())
		record = std::move(read);
}

// Lists with their number of entries in front, as a Count, which also limits how many travel.

template <class Count, class List, class Write> void WriteList(NetWriter &writer, const List &list, Write &&write)
{
	std::size_t left = std::min<std::size_t>(list.size(), std::numeric_limits<Count>::max());
	writer.Value(static_cast<Count>(left));
	for (auto entry = list.begin(); left > 0; --left, ++entry)
		write(*entry);
}
template <class Count, class Read> void ReadList(NetReader &reader, Read &&read)
{
	for (int left = reader.Read<Count>(); left > 0 && !reader.HasFailed(); --left)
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

// With everything that only the owner may see.
template <class Count, class T> void OwnRecords(NetWriter &writer, const Records<T> &list)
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
template <class Count, class T> void OwnRecords(NetReader &reader, Records<T> &list)
{
	list.Clear();
	ReadList<Count>(reader, [&] { list.Add(reader.Read<Shared<T>>()); });
}

}
