#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <random>
#include <unordered_map>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// An in-process loopback network without sockets, for single player and tests. Ports are local to this network and
// addresses are ignored. Must be owned by a shared_ptr.
class LocalNetwork : public std::enable_shared_from_this<LocalNetwork>
{
public:
	// `address` is what the remote side sees of this transport.
	std::unique_ptr<Transport> MakeTransport(std::string address = "127.0.0.1");

private:
	friend class LocalTransport;
	std::unordered_map<int, class LocalTransport *> listeners;
	int nextPort = 50000;
};

// Simulated network conditions, for tests.
struct LinkConditions
{
	double delay = 0.0;      // one-way latency in seconds
	double jitter = 0.0;     // maximum additional latency in seconds
	double loss = 0.0;       // probability, 0 to 1; reliable packets are delayed instead
	double duplicates = 0.0; // probability that an unreliable packet arrives twice
	bool keepsOrder = false; // disables the reordering of unreliable packets
};

// Wraps a transport and applies `conditions` to incoming packets. They may be changed at any time. `now` returns the
// time in seconds.
std::unique_ptr<Transport> MakeLossyTransport(std::unique_ptr<Transport> inner,
											  std::shared_ptr<const LinkConditions> conditions,
											  std::function<double()> now, std::uint32_t seed);

}
