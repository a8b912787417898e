/*
 * Signs and verifies through libsodium, with keys and signatures kept as raw bytes in strings. The
 * private key is the 32-byte seed, which KeyPair expands into libsodium's longer secret key for
 * each call that needs it.
 */
#include "engine/core/math/Ed25519.h"

#include <array>
#include <cassert>

#include <sodium.h>

#include "engine/core/math/Random.h"

namespace Talvaro::Ed25519
{

// libsodium gets bare pointers to buffers of these sizes, so a mismatch would overrun them.
static_assert(KeySize == crypto_sign_SEEDBYTES && KeySize == crypto_sign_PUBLICKEYBYTES &&
			  SignatureSize == crypto_sign_BYTES);

namespace
{

const unsigned char *Bytes(std::string_view text)
{
	return reinterpret_cast<const unsigned char *>(text.data());
}
unsigned char *Bytes(std::string &text)
{
	return reinterpret_cast<unsigned char *>(text.data());
}

struct KeyPair
{
	explicit KeyPair(std::string_view privateKey)
	{
		// libsodium reads KeySize bytes whatever the length of the view.
		assert(privateKey.size() == KeySize);
		crypto_sign_seed_keypair(Bytes(publicKey), secretKey.data(), Bytes(privateKey));
	}
	// Unlike a plain memset, sodium_memzero isn't optimised away.
	~KeyPair() { sodium_memzero(secretKey.data(), secretKey.size()); }

	std::string publicKey = std::string(KeySize, '\0');
	std::array<unsigned char, crypto_sign_SECRETKEYBYTES> secretKey{};
};

}

std::string MakePrivateKey()
{
	std::string key(KeySize, '\0');
	SecureRandomBytes(key.data(), key.size());
	return key;
}

std::string PublicKeyOf(std::string_view privateKey)
{
	return KeyPair(privateKey).publicKey;
}

std::string Sign(std::string_view message, std::string_view privateKey)
{
	std::string signature(SignatureSize, '\0');
	// The temporary KeyPair lives until the call has returned and is then wiped.
	crypto_sign_detached(Bytes(signature), nullptr, Bytes(message), message.size(),
						 KeyPair(privateKey).secretKey.data());
	return signature;
}

bool Verify(std::string_view message, std::string_view signature, std::string_view publicKey)
{
	// The sizes are checked first because libsodium can't see them.
	return signature.size() == SignatureSize && publicKey.size() == KeySize &&
		   crypto_sign_verify_detached(Bytes(signature), Bytes(message), message.size(), Bytes(publicKey)) == 0;
}

}
