#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "server/mmo/protocol/ClusterMessages.h"

// How a server proves to the central and chat servers that it belongs to the cluster.
namespace Talvaro::MMO
{

// The enumerator's name, or the number of an unknown type.
std::string PeerTypeName(CentralServerPeerType peerType);

// The MD5 digest of the type's name, the time and the key. Without a key its bytes are decoded as UTF-8. With a key it
// is hexadecimal: decoding replaces about every second byte with U+FFFD, which would leave a proof that can be guessed.
std::string GetAppServerRegisterHash(CentralServerPeerType peerType, std::int32_t time, std::string_view clusterKey);

// A registration with the peer's current time and its cluster key.
RequestAppServerRegisterMessage MakeServerProof(Application &app, CentralServerPeerInfo peerInfo);

// The time is not compared with the clock.
bool ValidateHash(const RequestAppServerRegisterMessage &request, std::string_view clusterKey);

// Whether the hash is valid and, in a cluster without a key, the sender runs on this machine.
bool IsProvenServer(const Endpoint &server, ConnectionId sender, const RequestAppServerRegisterMessage &request);

}
