#pragma once

#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// Enum reflection: the enumerator names of an enum class, read from __PRETTY_FUNCTION__. Covers the values from -1 to
// 126 and, in enums of at least 32 bits, the single-bit flags above them; or, instead, up to maxEnumerator<E>.
namespace Talvaro
{

namespace Detail
{
// The unqualified names of the template arguments in `signature`, the __PRETTY_FUNCTION__ of a function template whose
// last parameter is a pack of values named Values. An enum value without a name reads as its number.
std::vector<std::string_view> ValueNames(std::string_view signature);
}

// The names of one enum. Not a template, so that the parsing and the lookups are compiled once.
class EnumTable
{
public:
	// `signature` lists the `candidates` in order, as the compiler prints them, and must outlive the table.
	EnumTable(std::string_view signature, std::span<const long long> candidates);

	std::string_view NameOf(long long value) const; // empty if the value has no name
	bool Parse(std::string_view name, long long &value) const;
	const std::vector<std::string_view> &Names() const { return names; }

private:
	std::vector<std::string_view> names;
	std::vector<long long> values; // parallel to `names`
};

// Specialise it right after an enum that has values above 126 and no flags.
template <class E> inline constexpr int maxEnumerator = 126;

namespace Detail
{
template <auto... Values> EnumTable MakeEnumTable()
{
	static constexpr long long candidates[] = {static_cast<long long>(Values)...};
	return {__PRETTY_FUNCTION__, candidates};
}

template <auto Value> constexpr bool HasName()
{
	const std::string_view signature = __PRETTY_FUNCTION__; // ends in "Taste::Sweet]" or "(Taste)7]"
	return signature[signature.find_last_of(":)") + 1] > '9';
}

template <class E, int... Indices> EnumTable ProbeEnum(std::integer_sequence<int, Indices...>)
{
	return MakeEnumTable<static_cast<E>(Indices <= maxEnumerator<E> + 1 ? Indices - 1
																		: 128 << (Indices % 128 % 24))...>();
}
}

template <class E> const EnumTable &EnumNames()
{
	static_assert(std::is_enum_v<E> && !std::is_convertible_v<E, int>, "E must be an enum class");
	static_assert(!Detail::HasName<static_cast<E>(maxEnumerator<E> + 1)>(), "maxEnumerator<E> is too small");
	constexpr int flags = sizeof(E) >= 4 && maxEnumerator<E> == 126 ? 24 : 0;
	static const EnumTable table =
		Detail::ProbeEnum<E>(std::make_integer_sequence<int, maxEnumerator<E> + 2 + flags>());
	return table;
}

// Empty if the value has no name.
template <class E> std::string_view NameOf(E value)
{
	return EnumNames<E>().NameOf(static_cast<long long>(value));
}

template <class E> bool ParseEnum(std::string_view name, E &value)
{
	long long parsed = 0;
	if (!EnumNames<E>().Parse(name, parsed))
		return false;
	value = static_cast<E>(parsed);
	return true;
}

}
