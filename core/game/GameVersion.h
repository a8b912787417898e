#pragma once

namespace Talvaro
{

inline constexpr const char *GameVersion = "0.1.0";

}
