#pragma once

#include <string>
#include <vector>

#include "character/records/BuildingSaveData.h"

namespace Talvaro
{

// The saved buildings of one host on one map.
class WorldSaveData
{
public:
	std::vector<BuildingSaveData> buildings;

	// Moves the buildings to the I/O thread, which leaves this object empty.
	void SavePersistentData(const std::string &id, const std::string &map);
	// Returns an error message, or an empty string on success. A missing file succeeds with no buildings.
	std::string LoadPersistentData(const std::string &id, const std::string &map);
};

}
