/*
 * Hashes bytes with MD5 and turns bytes into hexadecimal or Base64 text, keeping no state between
 * calls.
 */
#include "engine/platform/Digest.h"

#include <openssl/evp.h>

namespace Talvaro
{

std::array<unsigned char, 16> Md5(std::string_view bytes)
{
	std::array<unsigned char, 16> digest{};
	EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_md5(), nullptr);
	return digest;
}

std::string Md5Hex(std::string_view bytes)
{
	constexpr char digits[] = "0123456789abcdef";
	std::string text;
	for (const unsigned char byte : Md5(bytes))
	{
		// The high half comes first: 0xa7 becomes "a7".
		text += digits[byte >> 4];
		text += digits[byte & 15];
	}
	return text;
}

std::string ToBase64(std::string_view bytes)
{
	// Each group of 3 bytes, the last one padded, gives 4 characters: 5 bytes need 8, plus the
	// terminator that the resize drops.
	std::string text(4 * ((bytes.size() + 2) / 3) + 1, '\0'); // OpenSSL appends a terminator
	const int size =
		EVP_EncodeBlock(reinterpret_cast<unsigned char *>(text.data()),
						reinterpret_cast<const unsigned char *>(bytes.data()), static_cast<int>(bytes.size()));
	text.resize(static_cast<std::size_t>(size));
	return text;
}
}
