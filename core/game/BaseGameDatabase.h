#pragma once

#include "engine/core/content/Content.h"

namespace Talvaro
{

class GameInstance;

// Decides which assets belong to the game and registers them.
class BaseGameDatabase : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameDatabase> &c);
	// Must finish by calling gameInstance.LoadedGameData().
	virtual void LoadData(GameInstance &gameInstance) = 0;
};

}
