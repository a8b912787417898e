#pragma once

#include <string_view>

namespace Talvaro
{

// Puts a text before each line that this process writes to its standard error, for processes that share one.
void SetLogPrefix(std::string_view prefix);

}
