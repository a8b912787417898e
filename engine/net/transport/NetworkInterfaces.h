#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Talvaro
{

// An active IPv4 interface of this machine, in network byte order.
struct NetworkInterface
{
	std::uint32_t address = 0, mask = 0;
	std::uint32_t broadcast = 0; // 0 without one
};
std::vector<NetworkInterface> FindInterfaces();

enum class AddressScope
{
	ThisMachine,
	LocalNetwork, // another address in the subnet of one of the interfaces
	Outside,
};
// Returns LocalNetwork for what is no IPv4 address in dotted form.
AddressScope ScopeOf(const std::string &address);

}
