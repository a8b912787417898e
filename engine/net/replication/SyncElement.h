#pragma once

#include <cstdint>

namespace Talvaro
{

class NetworkIdentity;

// Base class of synced fields and lists. Until it is registered in SetupNetwork and its object is spawned, an element
// behaves like a plain value.
class SyncElement
{
public:
	SyncElement() = default;
	virtual ~SyncElement();
	SyncElement(const SyncElement &) = delete;
	SyncElement &operator=(const SyncElement &) = delete;

protected:
	friend class NetworkIdentity;
	friend class NetworkObjects;
	friend class NetworkSetup;

	bool IsReplica() const; // part of an object that is spawned on a remote client

	NetworkIdentity *identity = nullptr;
	std::uint8_t index = 0; // among the object's fields, or among its lists
	bool isWritten = false; // may differ from the template, so it is part of the initial state
};

}
