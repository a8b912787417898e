#pragma once

#include "engine/core/Content.h"

namespace Talvaro
{

// Where a local game is kept. The session's save system derives it.
class BaseGameSaveSystem : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameSaveSystem> &c);
};

}
