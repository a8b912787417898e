// Storages of players, guilds and buildings.

#include <algorithm>
#include <tuple>

#include "character/inventory/CharacterItem.h"
#include "character/inventory/StorageId.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/SqlDatabase.h"
#include "server/database/tables/ColumnEncoding.h"

namespace Talvaro::MMO
{

namespace
{

// A null on either side counts as a difference, so a null slot in an expected list never matches a
// row that was read.
bool IsSameRow(const Shared<CharacterItem> &a, const Shared<CharacterItem> &b)
{
	// These are the columns that ReadStorageItems fills. One left out here could change in the
	// table without being noticed. The floats are compared exactly, so the expected items must
	// hold the very values that were read.
	const auto columns = [](const CharacterItem &item)
	{
		return std::tie(item.dataId, item.level, item.amount, item.durability, item.exp, item.lockRemainsDuration,
						item.ammo, item.sockets);
	};
	return a && b && columns(*a) == columns(*b);
}

}

// Replaces the whole storage: the delete and the inserts share one transaction, so a failure
// halfway does not leave a half-written storage. An empty list just clears it.
void SqlDatabase::UpdateStorageItems(StorageType storageType, const std::string &storageOwnerId,
									 const std::vector<Shared<CharacterItem>> &characterItems)
{
	try
	{
		RunInTransaction(
			[&](SqlConnection &connection)
			{
				connection.Run(
					"DELETE FROM storageitem WHERE storageType=@storageType AND storageOwnerId==@storageOwnerId",
					{{"@storageType", storageType}, {"@storageOwnerId", storageOwnerId}});
				for (std::size_t i = 0; i < characterItems.size(); ++i)
				{
					// A null slot is written as an empty item to keep the positions: {A, null, B}
					// gives rows 0, 1 and 2, and reading gives three items back.
					const CharacterItem &item = characterItems[i] ? *characterItems[i] : *CharacterItem::Empty();
					const auto idx = static_cast<std::int32_t>(i);
					const std::string id = StorageItemId{storageType, storageOwnerId, idx}.GetId();
					const std::string sockets = WriteSockets(item.sockets);
					connection.Run(
						"INSERT INTO storageitem (id, idx, storageType, storageOwnerId, dataId, level, amount, "
						"durability, exp, lockRemainsDuration, ammo, sockets) "
						"VALUES (@id, @idx, @storageType, @storageOwnerId, @dataId, @level, @amount, "
						"@durability, @exp, @lockRemainsDuration, @ammo, @sockets)",
						{{"@id", id},
						 {"@idx", idx},
						 {"@storageType", storageType},
						 {"@storageOwnerId", storageOwnerId},
						 {"@dataId", item.dataId},
						 {"@level", item.level},
						 {"@amount", item.amount},
						 {"@durability", item.durability},
						 {"@exp", item.exp},
						 {"@lockRemainsDuration", item.lockRemainsDuration},
						 {"@ammo", item.ammo},
						 {"@sockets", sockets}});
				}
			});
	}
	catch (const DatabaseError &)
	{
		LogError("[{}] Transaction, Error occurs while replacing storage items", tag);
		// Passed on so that ReplaceGuildStorageItems cannot return true for items that were not
		// stored.
		throw;
	}
}

// Writes only if the storage still holds what the caller last saw. If the caller expects an amount
// of 5 in a slot and the row says 4, it returns false and writes nothing.
bool SqlDatabase::ReplaceGuildStorageItems(std::int32_t guildId, const std::vector<Shared<CharacterItem>> &expected,
										   const std::vector<Shared<CharacterItem>> &characterItems)
{
	const std::string ownerId = std::to_string(guildId);
	return RunInTransaction(
		[&](SqlConnection &)
		{
			// The lock comes first, and the rows are read only once it is held. Otherwise another
			// holder of the lock could change them between the comparison and the write.
			if (!LockGroup(GroupKind::Guild, guildId) ||
				!std::ranges::equal(ReadStorageItems(StorageType::Guild, ownerId), expected, IsSameRow))
				return false;
			UpdateStorageItems(StorageType::Guild, ownerId, characterItems);
			return true;
		});
}

// The position in the result is the slot, by the order of idx. No item is null, and an owner
// without rows gets an empty list.
std::vector<Shared<CharacterItem>> SqlDatabase::ReadStorageItems(StorageType storageType,
																 const std::string &storageOwnerId)
{
	RowsReader reader = AcquireConnection()->Read("SELECT * FROM storageitem WHERE storageType=@storageType AND "
												  "storageOwnerId==@storageOwnerId ORDER BY idx ASC",
												  {{"@storageType", storageType}, {"@storageOwnerId", storageOwnerId}});
	std::vector<Shared<CharacterItem>> items;
	while (reader.Read())
	{
		const auto item = std::make_shared<CharacterItem>();
		item->dataId = reader.GetInt32("dataId");
		item->level = reader.GetInt16("level");
		item->amount = reader.GetInt16("amount");
		item->durability = reader.GetFloat("durability");
		item->exp = reader.GetInt32("exp");
		item->lockRemainsDuration = reader.GetFloat("lockRemainsDuration");
		item->ammo = reader.GetInt16("ammo");
		item->sockets = ReadSockets(reader.GetString("sockets"));
		items.push_back(item);
	}
	return items;
}

}
