#pragma once

#include <string>
#include <string_view>

// Names that players give to characters, guilds and roles.
namespace Talvaro
{

// The typed name without white space, also that of other scripts, at its ends.
std::string TrimName(std::string_view name);
// Whether the name is trimmed, valid UTF-8 and without control characters. Other names could pass for somebody else's,
// or forge a line of the chat or log.
bool IsPlainName(std::string_view name);

}
