#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Ed25519 signatures. Keys and signatures are strings of raw bytes.
namespace Talvaro::Ed25519
{

inline constexpr std::size_t KeySize = 32, SignatureSize = 64;

std::string MakePrivateKey();
std::string PublicKeyOf(std::string_view privateKey);
std::string Sign(std::string_view message, std::string_view privateKey);
// False for a key or signature of another size too.
bool Verify(std::string_view message, std::string_view signature, std::string_view publicKey);

}
