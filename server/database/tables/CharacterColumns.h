#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include <fmt/core.h>

#include "character/records/PlayerValues.h"

namespace Talvaro::MMO
{

// Calls `visit(column, part)` for each column of the table `characters` that holds a part of this value.
template <class T, class Visit> void ForEachColumn(std::string_view name, T &value, Visit visit)
{
	if constexpr (std::is_same_v<std::remove_const_t<T>, Vector3>)
	{
		visit(fmt::format("{}X", name), value.x);
		visit(fmt::format("{}Y", name), value.y);
		visit(fmt::format("{}Z", name), value.z);
	}
	else
		visit(std::string(name), value);
}

}
