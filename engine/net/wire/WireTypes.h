#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include <fmt/core.h>

#include "engine/core/math/Maths.h"

// Types with their own wire encoding. Use them for a synced field or an RPC parameter to select that encoding.
namespace Talvaro
{

// Identifies a connection. Never reused within a process; 0 is valid.
using ConnectionId = std::int64_t;
inline constexpr ConnectionId NoConnection = -1;

// Identifies a replicated object on all peers; 0 is none. Encoded as a varint.
struct ObjectId
{
	std::uint32_t value = 0;

	constexpr ObjectId() = default;
	constexpr ObjectId(std::uint32_t number) : value(number) {}
	constexpr operator std::uint32_t() const { return value; }
};

// An integer that is encoded as a varint: void NetFuncBuy(Packed<std::int32_t> dataId).
template <class T> struct Packed
{
	T value{};

	constexpr Packed() = default;
	constexpr Packed(T number) : value(number) {}
	constexpr operator T() const { return value; }
};

// Directions quantized to one signed byte per component, in hundredths, truncated.
struct PackedDirection2D
{
	std::int8_t x = 0, y = 0;

	constexpr PackedDirection2D() = default;
	PackedDirection2D(Vector2 direction);
	operator Vector2() const { return {x / 100.0f, y / 100.0f}; }
	bool operator==(const PackedDirection2D &) const = default;
};

struct PackedDirection
{
	std::int8_t x = 0, y = 0, z = 0;

	constexpr PackedDirection() = default;
	PackedDirection(Vector3 direction);
	operator Vector3() const { return {x / 100.0f, y / 100.0f, z / 100.0f}; }
	bool operator==(const PackedDirection &) const = default;
};

}

template <> struct std::hash<Talvaro::ObjectId>
{
	std::size_t operator()(Talvaro::ObjectId id) const { return std::hash<std::uint32_t>()(id.value); }
};

template <> struct fmt::formatter<Talvaro::ObjectId>
{
	constexpr auto parse(format_parse_context &context) { return context.begin(); }
	template <class Context> auto format(Talvaro::ObjectId id, Context &context) const
	{
		auto out = context.out();
		for (const char digit : std::to_string(id.value))
			*out++ = digit;
		return out;
	}
};
