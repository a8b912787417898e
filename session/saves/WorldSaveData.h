#pragma once

#include <string>
#include <vector>

#include "character/records/BuildingSaveData.h"

namespace Talvaro
{

// The buildings of one map, as one host left them.
class WorldSaveData
{
public:
	std::vector<BuildingSaveData> buildings;

	// Leaves it empty: the buildings go to the thread that writes them.
	void SavePersistentData(const std::string &id, const std::string &map);
	// Without a file there are no buildings. Gives the reason when there is one that can't be read, or nothing.
	std::string LoadPersistentData(const std::string &id, const std::string &map);
};

}
