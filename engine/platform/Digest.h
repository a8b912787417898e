#pragma once

#include <array>
#include <string>
#include <string_view>

// Hashing and encoding. Thread-safe.
namespace Talvaro
{

// For compatibility with existing protocols and stored data only. MD5 is not secure.
std::array<unsigned char, 16> Md5(std::string_view bytes);
std::string Md5Hex(std::string_view bytes); // 32 lowercase digits

// Standard alphabet, with padding.
std::string ToBase64(std::string_view bytes);
}
