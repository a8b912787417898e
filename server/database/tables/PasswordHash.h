#pragma once

#include <string>

namespace Talvaro::MMO
{

// Returns a salted Argon2id hash of at most 128 characters. Deliberately slow: about 0.1 s and 64 MB.
std::string HashPassword(const std::string &password);

// Checks a password against a stored hash, either Argon2id or legacy.
bool VerifyPassword(const std::string &password, const std::string &stored);

// True for the unsalted MD5 digest (32 hex digits) that older servers stored. Rehash it after a successful login.
bool IsLegacyHash(const std::string &stored);

// Returns the BLAKE2b digest of an access token, so that a leaked database cannot be used to log in. Tokens are long
// and random, so a fast hash suffices. Like a token it has 22 characters, which fits the column on every backend.
std::string HashToken(const std::string &token);

}
