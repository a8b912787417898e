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

// Type traits with which NetWriter and NetReader select an encoding.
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

// Encoded as consecutive floats without a count.
template <class T>
inline constexpr bool isVector = std::is_same_v<T, Vector2> || std::is_same_v<T, Vector3> || std::is_same_v<T, Vector4>;

// Records with Serialize and Deserialize methods, for layouts that depend on the values.
template <class T>
concept HasSerializeMethods = requires(T &record, NetWriter &writer, NetReader &reader) {
	record.Serialize(writer);
	record.Deserialize(reader);
};

// Inside lists and maps, integers of 2, 4 and 8 bytes are encoded as varints.
template <class T>
inline constexpr bool isPackedInLists = std::is_integral_v<T> && !std::is_same_v<T, bool> && sizeof(T) > 1;

}

}
