/*
 * Binds character ids to Ed25519 keys, so that a host can tell a returning guest from somebody
 * else with the same id. MakeChallenge opens an entry for a connection, the guest signs the
 * challenge in WriteProof, and ReadProof stores the key once the signature holds. ClaimOn and
 * IdInWorld weigh that key against the claims, which Remember extends and Load and Save carry from
 * session to session.
 */
#include "session/lan/GuestKeys.h"

#include <stdexcept>
#include <utility>

#include <fmt/format.h>

#include "engine/core/math/Ed25519.h"
#include "engine/core/math/Random.h"
#include "engine/net/transport/NetworkInterfaces.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "session/saves/SaveFiles.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t nonceSize = 32;
constexpr std::size_t maxClaims = 20'000; // a megabyte, which is written whenever a new guest comes

// Keeps a signature from being valid for anything else.
std::string SignedText(std::string_view challenge)
{
	return fmt::format("Talvaro LAN guest {}", challenge);
}

std::span<const std::uint8_t> AsBytes(std::string_view text)
{
	return {reinterpret_cast<const std::uint8_t *>(text.data()), text.size()};
}

std::string ReadRaw(NetReader &message, std::size_t size)
{
	const auto bytes = message.ReadBytes(size);
	return {bytes.begin(), bytes.end()};
}

std::string ClaimsFile(const std::string &hostCharacterId)
{
	return hostCharacterId + "_storage_guests.sav";
}

// Nobody can take such an id from the key's owner: an id of this length is only given to its key.
constexpr std::size_t keyIdSize = 2 * Ed25519::KeySize;
static_assert(keyIdSize <= SaveFiles::MaxIdLength);

// Two hexadecimal digits per byte; an empty key gives an empty id.
std::string IdOfKey(std::string_view publicKey)
{
	return fmt::format("{:02x}", fmt::join(AsBytes(publicKey), ""));
}

// The key of a local character. It is created when it is first needed.
std::string PrivateKeyOf(const std::string &characterId)
{
	SaveFiles &files = SaveFiles::Current();
	const std::string name = characterId + SaveFiles::KeySuffix;
	const auto saved = files.Read(name);
	// The outer value is empty if reading failed, the inner one if there is no file. A file of the
	// wrong size is replaced by a new key.
	if (saved && *saved && (*saved)->size() == Ed25519::KeySize)
		return **saved;
	std::string key = Ed25519::MakePrivateKey();
	if (saved) // one that can't be read now must not be replaced
		files.Write(name, [key](SaveWriter &) { return std::string_view(key); });
	return key;
}

}

bool GuestKeys::IsRelayed(std::string_view challenge, const std::string &hostAddress)
{
	return challenge.starts_with(hostAddress + ' ') && !IsOwnAddress(hostAddress);
}

void GuestKeys::WriteProof(NetWriter &writer, const std::string &characterId, std::string_view challenge)
{
	// Fetched once for both parts. After a failed read each call makes a different key, and the
	// signature would not fit the public key.
	const std::string key = PrivateKeyOf(characterId);
	writer.Append(AsBytes(Ed25519::PublicKeyOf(key)));
	writer.Append(AsBytes(Ed25519::Sign(SignedText(challenge), key)));
}

const std::string &GuestKeys::MakeChallenge(ConnectionId connection, const std::string &guestAddress)
{
	std::string nonce(nonceSize, '\0');
	SecureRandomBytes(nonce.data(), nonce.size());
	// Replaces the connection's whole entry, including a key proved earlier, so the guest has to
	// prove itself again.
	return (guests[connection] = {guestAddress + ' ' + nonce, {}}).challenge;
}

void GuestKeys::ReadProof(ConnectionId connection, NetReader &message)
{
	const auto guest = guests.find(connection);
	// Both parts are read even for an unknown connection, which moves the reader past the proof in
	// any case.
	std::string publicKey = ReadRaw(message, Ed25519::KeySize);
	const std::string signature = ReadRaw(message, Ed25519::SignatureSize);
	if (guest != guests.end() && Ed25519::Verify(SignedText(guest->second.challenge), signature, publicKey))
		guest->second.publicKey = std::move(publicKey);
}

bool GuestKeys::HasProved(ConnectionId connection) const
{
	const auto guest = guests.find(connection);
	return guest != guests.end() && !guest->second.publicKey.empty();
}

GuestKeys::Claim GuestKeys::ClaimOn(const std::string &characterId, ConnectionId connection) const
{
	const auto claim = claims.find(characterId);
	if (claim == claims.end())
		return Claim::None;
	const auto guest = guests.find(connection);
	return guest != guests.end() && guest->second.publicKey == claim->second ? Claim::Own : Claim::Foreign;
}

std::string GuestKeys::IdInWorld(const std::string &characterId, ConnectionId connection, bool isTaken) const
{
	const Claim claim = ClaimOn(characterId, connection);
	const auto guest = guests.find(connection);
	const std::string ownId = guest == guests.end() ? "" : IdOfKey(guest->second.publicKey);
	// An unclaimed id is kept only if no other guest is here under it, it isn't as long as a key
	// id, and this guest's key id has no claim yet. The last condition keeps a guest who was once
	// given the key id under it, even when the character's own id is free again.
	const bool isFree = claim == Claim::None && !isTaken && !claims.contains(ownId) && characterId.size() != keyIdSize;
	return claim == Claim::Own || isFree ? characterId : ownId;
}

bool GuestKeys::Remember(const std::string &characterId, ConnectionId connection)
{
	// The order matters: HasProved ensures that `at` finds the guest. An existing claim is left
	// untouched and yields false.
	return HasProved(connection) && claims.size() < maxClaims &&
		   claims.try_emplace(characterId, guests.at(connection).publicKey).second;
}

void GuestKeys::Load(const std::string &hostCharacterId)
{
	const auto saved = SaveFiles::Current().Read(ClaimsFile(hostCharacterId));
	if (saved && !*saved)
		return;
	// A file that exists but can't be read is treated as empty data, and so as damaged, rather
	// than as a world without claims.
	NetReader reader(saved ? AsBytes(**saved) : std::span<const std::uint8_t>());
	claims = reader.Read<std::map<std::string, std::string>>();
	if (reader.HasFailed() || !reader.IsAtEnd())
		throw std::runtime_error(SaveFiles::DamageText(ClaimsFile(hostCharacterId)));
	std::erase_if(claims, [](const auto &claim) { return !SaveFiles::IsValidId(claim.first); });
}

void GuestKeys::Save(const std::string &hostCharacterId) const
{
	NetWriter writer;
	writer.Value(claims);
	// The lambda owns the bytes, so the view it returns doesn't depend on the writer's lifetime.
	SaveFiles::Current().Write(ClaimsFile(hostCharacterId),
							   [bytes = std::string(writer.Bytes().begin(), writer.Bytes().end())](SaveWriter &)
							   { return std::string_view(bytes); });
}

}
