#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/net/wire/WireForm.h"

namespace Talvaro
{

// Reads what NetWriter wrote; the forms are told there. Bytes come from strangers: a read past the end gives zeros and
// empty texts and marks the reader as failed, for good. Read the whole record, then ask once, and apply all or nothing:
//
//   const auto wanted = reader.Read<std::int32_t>();
//   const auto reason = reader.Read<std::string>();
//   if (reader.HasFailed())
//       return;
class NetReader
{
public:
	// The bytes must outlive the reader; see Keep.
	explicit NetReader(std::span<const std::uint8_t> source) : rest(source) {}
	explicit NetReader(std::vector<std::uint8_t> &&) = delete;

	bool HasFailed() const { return failed; }
	void Fail()
	{
		failed = true;
		rest = {};
	}

	// A reader of what is left that has its own copy of the bytes, for handlers that go on after a wait.
	NetReader Keep() const;

	std::span<const std::uint8_t> Rest() const { return rest; }
	bool IsAtEnd() const { return rest.empty(); }

	// Floats that are infinite or no numbers count as failures from now on: for bytes that come from a client.
	void RefuseNonFinite() { refuseNonFinite = true; }

	template <class T> void Value(T &value);
	template <class T> T Read()
	{
		T value{};
		Value(value);
		return value;
	}

	template <class T> void Packed(T &value)
	{
		static_assert(std::is_integral_v<T> || std::is_enum_v<T>);
		if constexpr (std::is_enum_v<T>)
			value = static_cast<T>(ReadPacked<std::underlying_type_t<T>>());
		else if constexpr (std::is_unsigned_v<T>)
			value = static_cast<T>(PackedUnsigned());
		else
		{
			using Wide = std::conditional_t<sizeof(T) == 8, std::uint64_t, std::uint32_t>;
			const auto mapped = static_cast<Wide>(PackedUnsigned());
			value = static_cast<T>((mapped >> 1) ^ (~(mapped & 1) + 1));
		}
	}
	template <class T> void Packed(Talvaro::Packed<T> &value) { Packed(value.value); }
	void Packed(ObjectId &id) { id.value = static_cast<std::uint32_t>(PackedUnsigned()); }
	template <class T> T ReadPacked()
	{
		T value{};
		Packed(value);
		return value;
	}

	// A 32-bit number of entries that follow; 0 for less. One that can't be true, since each entry takes at least so
	// many bytes, is a failure: a few bytes must not make us loop or reserve memory for a billion entries.
	int Count(std::size_t bytesOfEach = 1);

	void Text(std::string &text);

	// So many bytes as they are; empty when there are fewer.
	std::span<const std::uint8_t> Take(std::size_t size)
	{
		if (size > rest.size())
		{
			Fail();
			return {};
		}
		const auto taken = rest.first(size);
		rest = rest.subspan(size);
		return taken;
	}

private:
	std::uint64_t PackedUnsigned();

	void Raw(void *value, std::size_t size)
	{
		const auto taken = Take(size);
		if (taken.empty())
			std::memset(value, 0, size);
		else
			std::memcpy(value, taken.data(), size);
	}
	void Floats(float *values, int count);

	template <class T> void Element(T &value)
	{
		if constexpr (Detail::isPackedInLists<T>)
			Packed(value);
		else
			Value(value);
	}

	std::span<const std::uint8_t> rest;
	std::shared_ptr<const std::vector<std::uint8_t>> kept;
	bool failed = false;
	bool refuseNonFinite = false;
};

template <class T> void NetReader::Value(T &value)
{
	if constexpr (std::is_same_v<T, bool>)
		value = Read<std::uint8_t>() != 0;
	else if constexpr (std::is_same_v<T, float>)
		Floats(&value, 1);
	else if constexpr (Detail::WireNumber<T>)
	{
		static_assert(!std::is_floating_point_v<T>, "only single floats travel");
		Raw(&value, sizeof value);
	}
	else if constexpr (std::is_same_v<T, std::string>)
		Text(value);
	else if constexpr (std::is_same_v<T, ObjectId> || Detail::IsPacked<T>::value)
		Packed(value.value);
	else if constexpr (Detail::isVector<T>)
		Floats(&value[0], T::length());
	else if constexpr (std::is_same_v<T, Quaternion>)
	{
		float parts[4];
		Floats(parts, 4);
		value = Quaternion(parts[3], parts[0], parts[1], parts[2]);
	}
	else if constexpr (std::is_same_v<T, Color>)
	{
		float parts[4];
		Floats(parts, 4);
		value = {parts[0], parts[1], parts[2], parts[3]};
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
		value.clear();
		for (int left = Count(); left > 0 && !failed; --left)
		{
			typename T::value_type element{};
			Element(element);
			value.push_back(std::move(element));
		}
	}
	else if constexpr (Detail::IsWireMap<T>::value)
	{
		value.clear();
		for (int left = Count(2); left > 0 && !failed; --left)
		{
			typename T::key_type key{};
			Element(key);
			Element(value[std::move(key)]);
		}
	}
	else if constexpr (Detail::WritesItself<T>)
		value.Deserialize(*this);
	else
		Serialize(*this, value);
}

}
