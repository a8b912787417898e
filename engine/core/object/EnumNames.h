#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace Talvaro
{

// The names of a scoped enumeration as the code spells them: nothing to write down twice. Found are values from -1 to
// 127 and single bits above.
template <class E> struct EnumName
{
	E value;
	std::string_view name;
};

namespace Detail
{
template <auto Value> constexpr std::string_view EnumeratorName()
{
	std::string_view text = __PRETTY_FUNCTION__;
	text.remove_prefix(text.rfind("Value = ") + 8);
	text.remove_suffix(1);
	text.remove_prefix(text.find_last_of(":)") + 1); // "Taste::Sour", but "(Taste)7" for a value without a name
	if (text.empty() || text[0] == '-' || (text[0] >= '0' && text[0] <= '9'))
		return {};
	return text;
}

template <class E, long long... Values>
void AddEnumNames(std::vector<EnumName<E>> &names, std::integer_sequence<long long, Values...>, long long first)
{
	constexpr std::string_view found[] = {EnumeratorName<static_cast<E>(Values - 1)>()...};
	for (std::size_t i = 0; i < std::size(found); ++i)
		if (!found[i].empty())
			names.push_back({static_cast<E>(static_cast<long long>(i) + first), found[i]});
}

template <class E, int... Bits> void AddBitNames(std::vector<EnumName<E>> &names, std::integer_sequence<int, Bits...>)
{
	constexpr std::string_view found[] = {EnumeratorName<static_cast<E>(1LL << (Bits + 7))>()...};
	for (std::size_t i = 0; i < std::size(found); ++i)
		if (!found[i].empty())
			names.push_back({static_cast<E>(1LL << (i + 7)), found[i]});
}
}

template <class E> const std::vector<EnumName<E>> &EnumNames()
{
	static_assert(std::is_enum_v<E> && !std::is_convertible_v<E, int>, "an enum class");
	static const std::vector<EnumName<E>> names = []
	{
		std::vector<EnumName<E>> list;
		Detail::AddEnumNames(list, std::make_integer_sequence<long long, 128>(), -1);
		if constexpr (sizeof(E) >= 4)
			Detail::AddBitNames(list, std::make_integer_sequence<int, 24>());
		return list;
	}();
	return names;
}

// Empty for a value without a name.
template <class E> std::string_view NameOf(E value)
{
	for (const auto &entry : EnumNames<E>())
		if (entry.value == value)
			return entry.name;
	return {};
}

template <class E> bool ParseEnum(std::string_view name, E &value)
{
	for (const auto &entry : EnumNames<E>())
		if (entry.name == name)
			return value = entry.value, true;
	return false;
}

}
