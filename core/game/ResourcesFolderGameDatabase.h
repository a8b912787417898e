#pragma once

#include "core/game/BaseGameDatabase.h"

namespace Talvaro
{

// A game made of everything that stands in content/.
class ResourcesFolderGameDatabase : public BaseGameDatabase
{
public:
	static void Describe(ClassInfo<ResourcesFolderGameDatabase> &c);
	void LoadData(GameInstance &gameInstance) override;
};

}
