#pragma once

#include <string>

namespace Talvaro::MMO
{

// What is stored of a password: at most 128 characters, another text each time. Takes about a tenth of a second and
// 64 MB, so that guessing is slow.
std::string HashPassword(const std::string &password);

// Whether this is the password behind a stored text, which may also be one of older servers.
bool IsPassword(const std::string &password, const std::string &stored);

// Older servers stored a bare digest, 32 hexadecimal digits. Such a row is to be rewritten once its password is known.
bool IsOutdatedHash(const std::string &stored);

// What is stored of an access token: who reads the database can't log in with it. Tokens are long and random, so this
// one may be quick. It has 22 characters, as a token has: the column of every database holds that.
std::string HashToken(const std::string &token);

}
