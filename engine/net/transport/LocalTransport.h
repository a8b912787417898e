#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <random>
#include <unordered_map>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// Joins the endpoints of one process without sockets: single player, and peers in tests. Ports are numbers within the
// network; the address is of no account. Make it shared.
class LocalNetwork : public std::enable_shared_from_this<LocalNetwork>
{
public:
	std::unique_ptr<Transport> MakeTransport();

private:
	friend class LocalTransport;
	std::unordered_map<int, class LocalTransport *> listeners;
	int nextPort = 50000;
};

// What a test link does to its packets.
struct LinkConditions
{
	double delay = 0.0;      // seconds each way
	double jitter = 0.0;     // up to so many more
	double loss = 0.0;       // share of packets, from 0 to 1; reliable ones come later instead
	double duplicates = 0.0; // share of packets that come twice, where the channel allows it
	bool keepsOrder = false; // unreliable packets then don't overtake each other
};

// Wraps a transport and spoils what it receives. `conditions` may be changed while it runs; `now` tells the time in
// seconds.
std::unique_ptr<Transport> MakeLossyTransport(std::unique_ptr<Transport> inner,
											  std::shared_ptr<const LinkConditions> conditions,
											  std::function<double()> now, std::uint32_t seed);

}
