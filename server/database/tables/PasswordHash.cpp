/*
 * Hashes passwords with Argon2 and checks them against either an Argon2 hash or an older MD5
 * digest, which IsLegacyHash tells apart by shape. Tokens get a fast, unsalted hash instead, so
 * equal tokens give equal text.
 */
#include "server/database/tables/PasswordHash.h"

#include <algorithm>
#include <array>
#include <cctype>

#include <sodium.h>

#include "core/util/GenericUtils.h"
#include "engine/core/math/Argon2.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

std::string HashPassword(const std::string &password)
{
	std::string hash = Argon2::Hash(password, crypto_pwhash_MEMLIMIT_INTERACTIVE);
	if (hash.empty())
		throw DatabaseError("No memory to hash a password");
	return hash;
}

bool VerifyPassword(const std::string &password, const std::string &stored)
{
	if (!IsLegacyHash(stored))
		return Argon2::Verify(password, stored);
	const std::string digest = GenericUtils::GetMD5(password);
	// The sizes are compared first because sodium_memcmp reads the same number of bytes from both.
	return digest.size() == stored.size() && sodium_memcmp(digest.data(), stored.data(), stored.size()) == 0;
}

bool IsLegacyHash(const std::string &stored)
{
	// An encoded Argon2 hash contains "$", so it can't pass as hexadecimal.
	return stored.size() == 32 &&
		   std::all_of(stored.begin(), stored.end(), [](unsigned char c) { return std::isxdigit(c); });
}

std::string HashToken(const std::string &token)
{
	constexpr int form = sodium_base64_VARIANT_ORIGINAL_NO_PADDING;
	// 16 bytes become 22 characters without padding.
	std::array<unsigned char, 16> digest;
	crypto_generichash(digest.data(), digest.size(), reinterpret_cast<const unsigned char *>(token.data()),
					   token.size(), nullptr, 0);
	std::array<char, sodium_base64_ENCODED_LEN(digest.size(), form)> text;
	return sodium_bin2base64(text.data(), text.size(), digest.data(), digest.size(), form);
}

}
