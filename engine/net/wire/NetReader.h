#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/net/wire/WireTraits.h"

namespace Talvaro
{

// Deserializes what NetWriter wrote; the encodings are documented there. Input is untrusted: a read past the end
// returns zeros or an empty string and sets a sticky failure flag. Read the whole record, check the flag once, and
// apply all of it or nothing:
//
//   const auto wanted = reader.Read<std::int32_t>();
//   const auto reason = reader.Read<std::string>();
//   if (reader.HasFailed())
//       return;
class NetReader
{
public:
	// Does not copy: the bytes must outlive the reader. See OwningCopy.
	explicit NetReader(std::span<const std::uint8_t> source) : remaining(source) {}
	explicit NetReader(std::vector<std::uint8_t> &&) = delete;

	bool HasFailed() const { return failed; }
	void Fail()
	{
		failed = true;
		remaining = {};
	}

	// A reader that owns a copy of the remaining bytes, for handlers that continue asynchronously.
	NetReader OwningCopy() const;

	std::span<const std::uint8_t> Remaining() const { return remaining; }
	bool IsAtEnd() const { return remaining.empty(); }

	// From now on, NaN and infinite floats fail the reader. Used for input from clients.
	void RejectNonFinite() { rejectsNonFinite = true; }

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
			const auto zigzag = static_cast<Wide>(PackedUnsigned());
			value = static_cast<T>((zigzag >> 1) ^ (~(zigzag & 1) + 1));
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

	// Reads a 32-bit element count; a negative one reads as 0. Fails if the remaining bytes cannot hold that many
	// elements, so that a short message cannot cause a huge loop or allocation.
	int ReadCount(std::size_t minElementSize = 1);

	void String(std::string &text);

	// A view of the next `size` bytes. Fails and returns an empty span if fewer remain.
	std::span<const std::uint8_t> ReadBytes(std::size_t size)
	{
		if (size > remaining.size())
		{
			Fail();
			return {};
		}
		const auto bytes = remaining.first(size);
		remaining = remaining.subspan(size);
		return bytes;
	}

private:
	std::uint64_t PackedUnsigned();

	void ReadRaw(void *value, std::size_t size)
	{
		const auto bytes = ReadBytes(size);
		if (bytes.empty())
			std::memset(value, 0, size);
		else
			std::memcpy(value, bytes.data(), size);
	}
	void ReadFloats(float *values, int count);

	template <class T> void Element(T &value)
	{
		if constexpr (Detail::isPackedInLists<T>)
			Packed(value);
		else
			Value(value);
	}

	std::span<const std::uint8_t> remaining;
	std::shared_ptr<const std::vector<std::uint8_t>> storage;
	bool failed = false;
	bool rejectsNonFinite = false;
};

template <class T> void NetReader::Value(T &value)
{
	if constexpr (std::is_same_v<T, bool>)
		value = Read<std::uint8_t>() != 0;
	else if constexpr (std::is_same_v<T, float>)
		ReadFloats(&value, 1);
	else if constexpr (Detail::WireNumber<T>)
	{
		static_assert(!std::is_floating_point_v<T>, "only 32-bit floats are supported");
		ReadRaw(&value, sizeof value);
	}
	else if constexpr (std::is_same_v<T, std::string>)
		String(value);
	else if constexpr (std::is_same_v<T, ObjectId> || Detail::IsPacked<T>::value)
		Packed(value.value);
	else if constexpr (Detail::isVector<T>)
		ReadFloats(&value[0], T::length());
	else if constexpr (std::is_same_v<T, Quaternion>)
	{
		float components[4];
		ReadFloats(components, 4);
		value = Quaternion(components[3], components[0], components[1], components[2]);
	}
	else if constexpr (std::is_same_v<T, Color>)
	{
		float components[4];
		ReadFloats(components, 4);
		value = {components[0], components[1], components[2], components[3]};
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
		for (int left = ReadCount(); left > 0 && !failed; --left)
		{
			typename T::value_type element{};
			Element(element);
			value.push_back(std::move(element));
		}
	}
	else if constexpr (Detail::IsWireMap<T>::value)
	{
		value.clear();
		for (int left = ReadCount(2); left > 0 && !failed; --left)
		{
			typename T::key_type key{};
			Element(key);
			Element(value[std::move(key)]);
		}
	}
	else if constexpr (Detail::HasSerializeMethods<T>)
		value.Deserialize(*this);
	else
		Serialize(*this, value);
}

}
