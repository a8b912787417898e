#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/net/wire/WireTraits.h"

namespace Talvaro
{

// Serializes values into a message. NetReader has the same operations, so one function can list a record's fields for
// both directions:
//
//   template <class Stream> void Serialize(Stream &stream, BeehiveRecord &hive)
//   {
//       stream.Packed(hive.combs);
//       stream.Value(hive.daylight);
//   }
//
// Given a writer, such a function must not modify the record. A record whose layout depends on its values may instead
// have the methods Serialize(NetWriter &) and Deserialize(NetReader &).
class NetWriter
{
public:
	const std::vector<std::uint8_t> &Bytes() const { return bytes; }
	std::vector<std::uint8_t> Take() { return std::move(bytes); }
	std::size_t Size() const { return bytes.size(); }
	bool IsEmpty() const { return bytes.empty(); }
	void Clear() { bytes.clear(); } // keeps the capacity
	void Truncate(std::size_t size) { bytes.resize(size); }

	// Whether the bytes go to the object's owner. For records with owner-only parts, such as an item's durability.
	// Always true outside the replication of a SyncList.
	bool IsForOwner() const
	{
		dependsOnOwner = true;
		return isForOwner;
	}

	// The type selects the encoding. Numbers and enums: their own size, little-endian. Bools: one byte. Strings: a
	// 32-bit byte count, then the bytes. Vectors, quaternions and colours: 32-bit floats. Lists and maps: a 32-bit
	// element count, then the elements. Packed<T> and ObjectId: varints. Records: their Serialize function.
	template <class T> void Value(const T &value);

	// A variable-length integer (varint), zigzag-encoded if signed: one byte for 0 to 240, or for -120 to 120.
	template <class T> void Packed(T value)
	{
		static_assert(std::is_integral_v<T> || std::is_enum_v<T>);
		if constexpr (std::is_enum_v<T>)
			Packed(static_cast<std::underlying_type_t<T>>(value));
		else if constexpr (std::is_unsigned_v<T>)
			PackedUnsigned(value);
		else if constexpr (sizeof(T) == 8)
			PackedUnsigned(static_cast<std::uint64_t>(value) << 1 ^ static_cast<std::uint64_t>(value >> 63));
		else
		{
			const auto wide = static_cast<std::int32_t>(value);
			PackedUnsigned(static_cast<std::uint32_t>(wide) << 1 ^ static_cast<std::uint32_t>(wide >> 31));
		}
	}
	template <class T> void Packed(Talvaro::Packed<T> value) { Packed(value.value); }
	void Packed(ObjectId id) { PackedUnsigned(id.value); }

	void String(std::string_view text);

	// Appends raw bytes without a length prefix.
	void Append(std::span<const std::uint8_t> data) { bytes.insert(bytes.end(), data.begin(), data.end()); }

private:
	friend class SyncListBase;

	void PackedUnsigned(std::uint64_t value);

	void WriteRaw(const void *value, std::size_t size)
	{
		const auto *from = static_cast<const std::uint8_t *>(value);
		bytes.insert(bytes.end(), from, from + size);
	}

	template <class T> void Element(const T &value)
	{
		if constexpr (Detail::isPackedInLists<T>)
			Packed(value);
		else
			Value(value);
	}

	std::vector<std::uint8_t> bytes;
	bool isForOwner = true;
	mutable bool dependsOnOwner = false; // the output depends on IsForOwner, so other observers need their own encoding
};

template <class T> void NetWriter::Value(const T &value)
{
	if constexpr (std::is_same_v<T, bool>)
		bytes.push_back(value ? 1 : 0);
	else if constexpr (Detail::WireNumber<T>)
		WriteRaw(&value, sizeof value); // the host is little-endian, see the static_assert in NetWriter.cpp
	else if constexpr (std::is_convertible_v<const T &, std::string_view>)
		String(value);
	else if constexpr (std::is_same_v<T, ObjectId> || Detail::IsPacked<T>::value)
		Packed(value.value);
	else if constexpr (Detail::isVector<T>)
		WriteRaw(&value[0], sizeof(float) * T::length());
	else if constexpr (std::is_same_v<T, Quaternion>)
	{
		for (float component : {value.x, value.y, value.z, value.w})
			WriteRaw(&component, sizeof component);
	}
	else if constexpr (std::is_same_v<T, Color>)
	{
		for (float component : {value.r, value.g, value.b, value.a})
			WriteRaw(&component, sizeof component);
	}
	else if constexpr (std::is_same_v<T, PackedDirection2D>)
	{
		Value(value.x);
		Value(value.y);
	}
	else if constexpr (std::is_same_v<T, PackedDirection>)
	{
		Value(value.x);
		Value(value.y);
		Value(value.z);
	}
	else if constexpr (Detail::IsWireList<T>::value)
	{
		Value(static_cast<std::int32_t>(value.size()));
		for (const typename T::value_type &element : value)
			Element(element);
	}
	else if constexpr (Detail::IsWireMap<T>::value)
	{
		Value(static_cast<std::int32_t>(value.size()));
		for (const auto &[key, element] : value)
		{
			Element(key);
			Element(element);
		}
	}
	else if constexpr (Detail::HasSerializeMethods<T>)
		const_cast<T &>(value).Serialize(*this);
	else
		Serialize(*this, const_cast<T &>(value));
}

}
