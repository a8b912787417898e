// Buildings that players have placed.

#include <unordered_set>

#include "character/inventory/StorageId.h"
#include "character/records/BuildingSaveData.h"
#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

void SqlDatabase::CreateBuilding(const std::string &mapName, const IBuildingSaveData &saveData)
{
	const Vector3 position = saveData.Position(), rotation = ToEuler(saveData.Rotation());
	AcquireConnection()->Run(
		"INSERT INTO buildings (id, parentId, dataId, currentHp, mapName, positionX, positionY, positionZ, "
		"rotationX, rotationY, rotationZ, creatorId, creatorName) "
		"VALUES (@id, @parentId, @dataId, @currentHp, @mapName, @positionX, @positionY, @positionZ, "
		"@rotationX, @rotationY, @rotationZ, @creatorId, @creatorName)",
		{{"@id", saveData.Id()},
		 {"@parentId", saveData.ParentId()},
		 {"@dataId", saveData.DataId()},
		 {"@currentHp", saveData.CurrentHp()},
		 {"@mapName", mapName},
		 {"@positionX", position.x},
		 {"@positionY", position.y},
		 {"@positionZ", position.z},
		 {"@rotationX", rotation.x},
		 {"@rotationY", rotation.y},
		 {"@rotationZ", rotation.z},
		 {"@creatorId", saveData.CreatorId()},
		 {"@creatorName", saveData.CreatorName()}});
}

std::vector<BuildingSaveData> SqlDatabase::ReadBuildings(const std::string &mapName)
{
	// Buildings destroyed by damage still have rows; purge them first.
	RowsReader destroyed = AcquireConnection()->Read(
		"SELECT id FROM buildings WHERE mapName==@mapName AND currentHp<=0", {{"@mapName", mapName}});
	while (destroyed.Read())
	{
		DeleteBuilding(mapName, destroyed.GetString("id"));
		UpdateStorageItems(StorageType::Building, destroyed.GetString("id"), {});
	}

	RowsReader reader = AcquireConnection()->Read(
		"SELECT buildings.*, COALESCE(processingTime, 0) AS processingTime, COALESCE(farmData, '') AS farmData, "
		"COALESCE(userId, '') AS creatorUserId FROM buildings LEFT JOIN buildingprocess ON buildingId=buildings.id "
		"LEFT JOIN characters ON characters.id=creatorId WHERE mapName==@mapName",
		{{"@mapName", mapName}});
	std::vector<BuildingSaveData> buildings;
	while (reader.Read())
	{
		BuildingSaveData &building = buildings.emplace_back();
		building.id = reader.GetString("id");
		building.parentId = reader.GetString("parentId");
		building.dataId = reader.GetInt32("dataId");
		building.currentHp = reader.GetInt32("currentHp");
		building.position = {reader.GetFloat("positionX"), reader.GetFloat("positionY"), reader.GetFloat("positionZ")};
		building.rotation =
			FromEuler({reader.GetFloat("rotationX"), reader.GetFloat("rotationY"), reader.GetFloat("rotationZ")});
		building.isLocked = reader.GetBoolean("isLocked");
		building.lockPassword = reader.GetString("lockPassword");
		building.creatorId = reader.GetString("creatorId");
		building.creatorName = reader.GetString("creatorName");
		building.processingTime = reader.GetFloat("processingTime");
		building.farmData = reader.GetString("farmData");
		building.creatorUserId = reader.GetString("creatorUserId");
	}
	return buildings;
}

std::vector<BuildingSaveData> SqlDatabase::ReadUnownedBuildings(const std::string &mapName)
{
	// The locks first, then the rows: an owner may save once more just before it ends.
	RowsReader reader =
		AcquireConnection()->Read("SELECT id FROM buildings WHERE mapName==@mapName", {{"@mapName", mapName}});
	std::unordered_set<std::string> unowned;
	while (reader.Read())
		if (std::string id = reader.GetString("id"); Locks().IsFree(BuildingLock(id)))
			unowned.insert(std::move(id));

	std::vector<BuildingSaveData> buildings = ReadBuildings(mapName);
	std::erase_if(buildings, [&](const BuildingSaveData &building) { return !unowned.contains(building.id); });
	return buildings;
}

void SqlDatabase::UpdateBuilding(const std::string &mapName, const IBuildingSaveData &building)
{
	const Vector3 position = building.Position(), rotation = ToEuler(building.Rotation());
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			const auto updated = connection.Run(
				"UPDATE buildings SET parentId=@parentId, dataId=@dataId, currentHp=@currentHp, positionX=@positionX, "
				"positionY=@positionY, positionZ=@positionZ, rotationX=@rotationX, rotationY=@rotationY, "
				"rotationZ=@rotationZ, isLocked=@isLocked, lockPassword=@lockPassword, creatorId=@creatorId, "
				"creatorName=@creatorName WHERE id==@id AND mapName==@mapName",
				{{"@parentId", building.ParentId()},
				 {"@dataId", building.DataId()},
				 {"@currentHp", building.CurrentHp()},
				 {"@positionX", position.x},
				 {"@positionY", position.y},
				 {"@positionZ", position.z},
				 {"@rotationX", rotation.x},
				 {"@rotationY", rotation.y},
				 {"@rotationZ", rotation.z},
				 {"@isLocked", building.IsLocked()},
				 {"@lockPassword", building.LockPassword()},
				 {"@creatorId", building.CreatorId()},
				 {"@creatorName", building.CreatorName()},
				 {"@id", building.Id()},
				 {"@mapName", mapName}});
			if (updated == 0) // deleted meanwhile
				return;
			connection.Run("REPLACE INTO buildingprocess (buildingId, processingTime, farmData) "
						   "VALUES (@buildingId, @processingTime, @farmData)",
						   {{"@buildingId", building.Id()},
							{"@processingTime", building.ProcessingTime()},
							{"@farmData", building.FarmData()}});
		});
}

void SqlDatabase::DeleteBuilding(const std::string &mapName, const std::string &id)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			if (connection.Run("DELETE FROM buildings WHERE id==@id AND mapName==@mapName",
							   {{"@id", id}, {"@mapName", mapName}}) > 0)
				connection.Run("DELETE FROM buildingprocess WHERE buildingId==@id", {{"@id", id}});
		});
}

}
