/*
 * Hashes and checks passwords with libsodium, whose hash text carries the salt and cost settings,
 * so Verify needs nothing else.
 */
#include "engine/core/math/Argon2.h"

#include <array>

#include <sodium.h>

namespace Talvaro::Argon2
{

std::string Hash(const std::string &password, std::size_t memory)
{
	std::array<char, crypto_pwhash_STRBYTES> text{};
	// sodium_init returns 1 if the library is already set up, so only negative results are
	// failures.
	if (sodium_init() < 0 ||
		crypto_pwhash_str(text.data(), password.data(), password.size(), crypto_pwhash_OPSLIMIT_INTERACTIVE, memory))
		return {};
	return text.data();
}

bool Verify(const std::string &password, const std::string &hash)
{
	return sodium_init() >= 0 && crypto_pwhash_str_verify(hash.c_str(), password.data(), password.size()) == 0;
}

bool IsHash(const std::string &text)
{
	return text.starts_with(crypto_pwhash_STRPREFIX);
}

}
