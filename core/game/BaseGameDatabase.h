#pragma once

#include "engine/core/content/Content.h"

namespace Talvaro
{

class GameInstance;

// Knows which data belongs to the game and registers it.
class BaseGameDatabase : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameDatabase> &c);
	// Its last step is gameInstance.LoadedGameData().
	virtual void LoadData(GameInstance &gameInstance) = 0;
};

}
