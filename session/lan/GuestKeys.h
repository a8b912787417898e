#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>

#include "engine/net/transport/LanDiscovery.h"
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
// host, which remembers the public key that first came with the character. They also sign the address that they have
// dialled: another host can't enter this world by passing on its challenge.
class GuestKeys
{
public:
	// --- Guest.
	// Appends the character's public key, the signature and the host's address, as the guest has dialled it.
	static void WriteProof(NetWriter &writer, const std::string &characterId, std::string_view challenge,
						   const RemoteEndPoint &host);

	// --- Host.
	const std::string &MakeChallenge(ConnectionId connection);
	// Without a valid proof the guest has no key, and can only bring characters that nobody has claimed.
	// `guestAddress` is where the guest's packets come from, `ownPort` the host's.
	void ReadProof(ConnectionId connection, NetReader &message, const std::string &guestAddress, int ownPort);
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
	void Load(const std::string &hostCharacterId);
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
