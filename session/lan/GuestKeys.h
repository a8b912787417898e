#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>

#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class NetReader;
class NetWriter;

// Recognizes a LAN host's returning guests. A character's id is visible to everybody and opens its storage and its
// buildings, so it stays with the player who first brought it (trust on first use). Whoever brings it with another key
// is somebody new, whose id in this world is their key.
//
// Each character has a key pair, whose private key stays with its player. A guest signs a random challenge from the
// host, which remembers the public key that first came with the character.
//
// A hostile host could relay the challenge of another world to its own guest, and enter that world with the answer. So
// the challenge begins with the address at which the host sees its guest: for a relayed one, that is the hostile
// host's.
class GuestKeys
{
public:
	// --- Guest.
	// Whether the host at this address relays another's challenge. On this machine, host and guest share an address.
	static bool IsRelayed(std::string_view challenge, const std::string &hostAddress);
	// Appends the character's public key and the signature.
	static void WriteProof(NetWriter &writer, const std::string &characterId, std::string_view challenge);

	// --- Host.
	const std::string &MakeChallenge(ConnectionId connection, const std::string &guestAddress);
	// Without a valid proof the guest has no key, and can only bring characters that nobody has claimed.
	void ReadProof(ConnectionId connection, NetReader &message);
	bool HasProved(ConnectionId connection) const;
	void Forget(ConnectionId connection) { guests.erase(connection); }

	enum class Claim
	{
		None,    // nobody has brought the character with a key yet
		Own,     // this guest has
		Foreign, // somebody else has
	};
	Claim ClaimOn(const std::string &characterId, ConnectionId connection) const;
	// The id that the guest's character has in this world. `isTaken` says that another guest is here under its own.
	// Empty for a taken id without a key.
	std::string IdInWorld(const std::string &characterId, ConnectionId connection, bool isTaken) const;
	// Gives an unclaimed character to the guest, as long as there is room. Returns whether that has changed anything.
	bool Remember(const std::string &characterId, ConnectionId connection);

	// The claims are saved with the worlds that this character hosts.
	void Load(const std::string &hostCharacterId); // throws if the file is damaged
	void Save(const std::string &hostCharacterId) const;

private:
	struct Guest
	{
		std::string challenge;
		std::string publicKey; // empty until it is proved
	};

	std::map<ConnectionId, Guest> guests;
	std::map<std::string, std::string> claims; // public keys by character id
};

}
