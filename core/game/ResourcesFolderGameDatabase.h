#pragma once

#include "core/game/BaseGameDatabase.h"

namespace Talvaro
{

// Registers every game data asset found in content/.
class ResourcesFolderGameDatabase : public BaseGameDatabase
{
public:
	static void Describe(ClassInfo<ResourcesFolderGameDatabase> &c);
	void LoadData(GameInstance &gameInstance) override;
};

}
