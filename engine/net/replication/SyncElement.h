#pragma once

#include <cstdint>

namespace Talvaro
{

class NetReader;
class NetWriter;
class NetworkIdentity;

// What synced fields and lists have in common: a place in their object's set-up. One that is not set up, or whose
// object is not on the network, is a plain value.
class SyncElement
{
public:
	SyncElement() = default;
	virtual ~SyncElement() = default;
	SyncElement(const SyncElement &) = delete;
	SyncElement &operator=(const SyncElement &) = delete;

protected:
	friend class NetworkIdentity;
	friend class NetworkSetup;

	NetworkIdentity *identity = nullptr;
	std::uint8_t index = 0; // among the object's fields, or among its lists
	bool isWritten = false; // differs from what the template gives every peer
};

}
