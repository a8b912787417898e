#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace Talvaro
{

enum class StorageType : std::uint8_t
{
	None = 0,
	Player = 1,   // owner: a user's id
	Guild = 2,    // owner: the guild's id in decimal
	Building = 3, // owner: the building's id
};

// Identifies a storage.
struct StorageId
{
	StorageType storageType = StorageType::None;
	std::string storageOwnerId;

	static const StorageId &Empty();
	// "<type>_<owner>": the storage's key in sessions and databases.
	std::string GetId() const;
	bool operator==(const StorageId &) const = default;
	auto operator<=>(const StorageId &) const = default;
};

// Identifies one slot of a storage.
struct StorageItemId
{
	StorageType storageType = StorageType::None;
	std::string storageOwnerId;
	std::int32_t indexOfData = -1;

	static const StorageItemId &Empty();
	std::string GetId() const;
	bool operator==(const StorageItemId &) const = default;
	auto operator<=>(const StorageItemId &) const = default;
};

}

template <> struct std::hash<Talvaro::StorageId>
{
	std::size_t operator()(const Talvaro::StorageId &id) const { return std::hash<std::string>()(id.GetId()); }
};
template <> struct std::hash<Talvaro::StorageItemId>
{
	std::size_t operator()(const Talvaro::StorageItemId &id) const { return std::hash<std::string>()(id.GetId()); }
};
