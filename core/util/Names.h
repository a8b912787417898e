#pragma once

#include <string>
#include <string_view>

// Names that players give to characters, guilds and roles.
namespace Talvaro
{

// The typed name without white space, also that of other scripts, at its ends.
std::string TrimName(std::string_view name);
// Whether a new name looks different from every other that passes: it has no invisible or direction characters, no line
// breaks, no blanks but single ones inside, and letters of one alphabet; Latin letters may also stand beside Chinese,
// Japanese and Korean ones. For worlds that strangers share; older names stay valid there.
bool IsPlainName(std::string_view name);

}
