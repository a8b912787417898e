#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/net/wire/WireForm.h"

namespace Talvaro
{

// Turns values into the bytes of a message. NetReader has the same operations, so that one function can list a record's
// fields for both ways:
//
//   template <class Stream> void Serialize(Stream &stream, BeehiveRecord &hive)
//   {
//       stream.Packed(hive.combs);
//       stream.Value(hive.daylight);
//   }
//
// With a writer, such a function only reads the record. A record whose form depends on its values may have methods
// instead: Serialize(NetWriter &) and Deserialize(NetReader &).
class NetWriter
{
public:
	const std::vector<std::uint8_t> &Bytes() const { return bytes; }
	std::vector<std::uint8_t> Take() { return std::move(bytes); }
	std::size_t Size() const { return bytes.size(); }
	bool IsEmpty() const { return bytes.empty(); }
	void Clear() { bytes.clear(); } // keeps its memory
	void Shrink(std::size_t size) { bytes.resize(size); }

	// For records with parts that only the owner of an object may see, such as an item's durability: whether these
	// bytes go to the owner. True as well for a writer that serves no synced list.
	bool IsForOwner() const
	{
		askedForOwner = true;
		return isForOwner;
	}

	// In the form that belongs to the type: numbers and enumerations in their own size, little-endian; flags and bytes
	// as one byte; texts with a 32-bit count of bytes before them; vectors, rotations and colours as single floats;
	// lists and maps with a 32-bit count of entries before them; Packed numbers and object ids packed; records as they
	// say.
	template <class T> void Value(const T &value);

	// A whole number in as few bytes as it needs: one for 0 to 240, or for -120 to 120 of a signed type.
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

	void Text(std::string_view text);

	// The bytes alone, without a count.
	void Append(std::span<const std::uint8_t> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

private:
	friend class SyncListBase;

	void PackedUnsigned(std::uint64_t value);

	void Raw(const void *value, std::size_t size)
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
	mutable bool askedForOwner = false; // what was written since then may differ for others
};

template <class T> void NetWriter::Value(const T &value)
{
	if constexpr (std::is_same_v<T, bool>)
		bytes.push_back(value ? 1 : 0);
	else if constexpr (Detail::WireNumber<T>)
		Raw(&value, sizeof value); // all our machines are little-endian
	else if constexpr (std::is_convertible_v<const T &, std::string_view>)
		Text(value);
	else if constexpr (std::is_same_v<T, ObjectId> || Detail::IsPacked<T>::value)
		Packed(value.value);
	else if constexpr (Detail::isVector<T>)
		Raw(&value[0], sizeof(float) * T::length());
	else if constexpr (std::is_same_v<T, Quaternion>)
	{
		for (float part : {value.x, value.y, value.z, value.w})
			Raw(&part, sizeof part);
	}
	else if constexpr (std::is_same_v<T, Color>)
	{
		for (float part : {value.r, value.g, value.b, value.a})
			Raw(&part, sizeof part);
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
	else if constexpr (Detail::WritesItself<T>)
		const_cast<T &>(value).Serialize(*this);
	else
		Serialize(*this, const_cast<T &>(value));
}

}
