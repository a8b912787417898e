#pragma once

#include <cstddef>
#include <string>

// Salted Argon2id password hashes in the PHC string format, at most 128 characters. Deliberately slow, so call these on
// a worker thread.
namespace Talvaro::Argon2
{

// Two passes over `memory` bytes, about 1.5 ms per megabyte. Empty if the memory can't be allocated.
std::string Hash(const std::string &password, std::size_t memory);
bool Verify(const std::string &password, const std::string &hash);
bool IsHash(const std::string &text);

}
