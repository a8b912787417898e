#pragma once

#include <optional>
#include <span>
#include <string_view>

// The built-in English string table, the fallback for keys that the current language lacks. Keys are enumerator names,
// of GameMessage for example. Texts may contain color tags and the placeholders {0}, {1} ...
namespace Talvaro::DefaultLocale
{

struct Entry
{
	std::string_view key, text;
};

// All entries, in table order.
std::span<const Entry> Texts();

std::optional<std::string_view> TryGetText(std::string_view key);

}
