#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/net/wire/WireTypes.h"

// Which C++ types travel how; for NetWriter and NetReader.
namespace Talvaro
{

class NetReader;
class NetWriter;

namespace Detail
{

template <class T>
concept WireNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&sizeof(T) <= 8;

template <class T> struct IsPacked : std::false_type
{
};
template <class T> struct IsPacked<Packed<T>> : std::true_type
{
};

template <class T> struct IsWireList : std::false_type
{
};
template <class T> struct IsWireList<std::vector<T>> : std::true_type
{
};

template <class T> struct IsWireMap : std::false_type
{
};
template <class K, class V, class... Rest> struct IsWireMap<std::map<K, V, Rest...>> : std::true_type
{
};
template <class K, class V, class... Rest> struct IsWireMap<std::unordered_map<K, V, Rest...>> : std::true_type
{
};

// Numbers in a row, without a count.
template <class T>
inline constexpr bool isVector = std::is_same_v<T, Vector2> || std::is_same_v<T, Vector3> || std::is_same_v<T, Vector4>;

// Records that write and read themselves, for forms with conditions.
template <class T>
concept WritesItself = requires(T &record, NetWriter &writer, NetReader &reader) {
	record.Serialize(writer);
	record.Deserialize(reader);
};

// In lists and maps, whole numbers of 2, 4 and 8 bytes travel packed.
template <class T>
inline constexpr bool isPackedInLists = std::is_integral_v<T> && !std::is_same_v<T, bool> && sizeof(T) > 1;

}

}
