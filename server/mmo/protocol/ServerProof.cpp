/*
 * Builds and checks the proof that a server sends along when it registers. The sender hashes its
 * peer type, a timestamp and the cluster key; the receiver repeats the hash with the type and time
 * from the message and its own key, and compares the two. Both ends go through
 * GetAppServerRegisterHash, so its input and encoding can only change on both at once.
 */
#include "server/mmo/protocol/ServerProof.h"

#include <chrono>
#include <ctime>

#include <sodium/utils.h>

#include "engine/core/object/EnumNames.h"
#include "engine/net/transport/NetworkInterfaces.h"
#include "engine/platform/Digest.h"
#include "server/mmo/protocol/ClusterContext.h"

namespace Talvaro::MMO
{

namespace
{

// Replaces each maximal invalid subsequence with U+FFFD, as Unicode recommends.
std::string ReplaceInvalidUtf8(std::span<const unsigned char> bytes)
{
	std::string text;
	while (!bytes.empty())
	{
		const unsigned lead = bytes[0];
		const bool isLead = lead < 0x80 || (lead >= 0xC2 && lead <= 0xF4);
		const std::size_t length = !isLead || lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
		// The range of the second byte rules out overlong forms, surrogates and values beyond U+10FFFF.
		unsigned low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
		unsigned high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
		std::size_t taken = 1;
		// The first byte out of range is not consumed but begins the next round: E2 82 41 takes
		// two bytes, becomes one U+FFFD, and the 41 survives as "A".
		for (; taken < std::min(length, bytes.size()) && bytes[taken] >= low && bytes[taken] <= high; ++taken)
		{
			low = 0x80;
			high = 0xBF;
		}
		if (isLead && taken == length)
			text.append(reinterpret_cast<const char *>(bytes.data()), taken);
		else
			text += "\uFFFD";
		bytes = bytes.subspan(taken);
	}
	return text;
}

// Local time in milliseconds since the year 1, cut to 32 bits.
std::int32_t ProofTime(std::chrono::system_clock::time_point now)
{
	constexpr std::int64_t secondsBefore1970 = 62'135'596'800;
	const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
	std::tm local{};
	localtime_r(&seconds, &local);
	const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count();
	// The clock counts in UTC, so the zone's offset is added. The sum, about 6.4e13, needs 64
	// bits; the cast keeps the low 32, so the result may be negative and repeats after some 49.7
	// days.
	return static_cast<std::int32_t>(milliseconds + (secondsBefore1970 + local.tm_gmtoff) * 1000);
}

}

std::string PeerTypeName(CentralServerPeerType peerType)
{
	const std::string_view name = NameOf(peerType);
	return name.empty() ? std::to_string(static_cast<int>(peerType)) : std::string(name);
}

std::string GetAppServerRegisterHash(CentralServerPeerType peerType, std::int32_t time, std::string_view clusterKey)
{
	const std::string input = fmt::format("{}{}{}", PeerTypeName(peerType), time, clusterKey);
	return clusterKey.empty() ? ReplaceInvalidUtf8(Md5(input)) : Md5Hex(input);
}

RequestAppServerRegisterMessage MakeServerProof(Application &app, CentralServerPeerInfo peerInfo)
{
	const std::int32_t time = ProofTime(app.clock.Now());
	std::string hash = GetAppServerRegisterHash(peerInfo.peerType, time, app.Get<ClusterContext>().clusterKey);
	// The hash is made before this move, as it still reads peerInfo.
	return {std::move(peerInfo), time, std::move(hash)};
}

bool ValidateHash(const RequestAppServerRegisterMessage &request, std::string_view clusterKey)
{
	const std::string expected = GetAppServerRegisterHash(request.peerInfo.peerType, request.time, clusterKey);
	// sodium_memcmp takes one length for both buffers, so the sizes must be found equal first. Its
	// duration doesn't depend on where they differ.
	return request.hash.size() == expected.size() &&
		   sodium_memcmp(request.hash.data(), expected.data(), expected.size()) == 0;
}

bool IsProvenServer(const Endpoint &server, ConnectionId sender, const RequestAppServerRegisterMessage &request)
{
	const std::string &clusterKey = server.App().Get<ClusterContext>().clusterKey;
	return ValidateHash(request, clusterKey) && (!clusterKey.empty() || IsOwnAddress(server.AddressOf(sender)));
}

}
