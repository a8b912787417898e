#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

// May be called from any thread.
namespace Talvaro
{

// For what peers and stored data agreed on long ago. Nothing new should rely on it.
std::array<unsigned char, 16> Md5(std::string_view bytes);
std::string Md5Hex(std::string_view bytes); // 32 lowercase digits

// With "+", "/" and "=".
std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);

}
