/*
 * Lists the machine's active IPv4 interfaces from getifaddrs and tells whether a dotted address is
 * one of them or loopback.
 */
#include "engine/net/transport/NetworkInterfaces.h"

#include <algorithm>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

namespace Talvaro
{

namespace
{

std::uint32_t AddressIn(const sockaddr *address)
{
	// The system may report an interface without this address, as a null pointer, which gives 0.
	return address ? reinterpret_cast<const sockaddr_in *>(address)->sin_addr.s_addr : 0;
}

}

std::vector<NetworkInterface> FindInterfaces()
{
	std::vector<NetworkInterface> result;
	ifaddrs *list = nullptr;
	if (getifaddrs(&list) != 0)
		return result;
	for (const ifaddrs *entry = list; entry; entry = entry->ifa_next)
		if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && entry->ifa_flags & IFF_UP)
			result.push_back(
				{AddressIn(entry->ifa_addr), entry->ifa_flags & IFF_BROADCAST ? AddressIn(entry->ifa_broadaddr) : 0});
	freeifaddrs(list);
	return result;
}

bool IsOwnAddress(const std::string &dotted)
{
	in_addr address{};
	if (inet_pton(AF_INET, dotted.c_str(), &address) != 1)
		return false;
	return ntohl(address.s_addr) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET ||
		   std::ranges::count(FindInterfaces(), address.s_addr, &NetworkInterface::address) > 0;
}

}
