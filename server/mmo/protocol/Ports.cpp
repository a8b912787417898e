/*
 * Probes a port by binding a short-lived socket to it, and derives an id for the loopback network
 * from two values that the kernel exposes.
 */
#include "server/mmo/protocol/Ports.h"

#include <cstdint>
#include <filesystem>
#include <fstream>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/platform/Digest.h"

namespace Talvaro::MMO
{

bool CanBindPort(int port, bool useWebSocket)
{
	const int probe = socket(AF_INET, (useWebSocket ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
	if (probe < 0)
		return false;
	// With TCP this lets the bind succeed while old connections linger in TIME_WAIT. With UDP it
	// stays 0, since on Linux it could let two sockets share the port.
	const int reusesAddress = useWebSocket;
	setsockopt(probe, SOL_SOCKET, SO_REUSEADDR, &reusesAddress, sizeof reusesAddress);
	const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(port))};
	const bool isFree = bind(probe, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0;
	close(probe);
	return isFree;
}

std::string LoopbackId()
{
	std::string bootId;
	std::ifstream("/proc/sys/kernel/random/boot_id") >> bootId;
	std::error_code error;
	const std::string network = std::filesystem::read_symlink("/proc/self/ns/net", error);
	return bootId.empty() || network.empty() ? std::string() : Md5Hex(bootId + network);
}

}
