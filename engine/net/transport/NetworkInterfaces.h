#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Talvaro
{

// An active IPv4 interface of this machine, in network byte order.
struct NetworkInterface
{
	std::uint32_t address = 0;
	std::uint32_t broadcast = 0; // 0 without one
};
std::vector<NetworkInterface> FindInterfaces();

// True for the loopback network and the addresses of this machine's interfaces, in dotted form.
bool IsOwnAddress(const std::string &address);

}
