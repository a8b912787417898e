#pragma once

#include "ui/framework/nameplates/UIBaseGameEntity.h"

namespace Talvaro
{

// The nameplate of an NPC.
class UINpcEntity : public UIBaseGameEntity
{
public:
	static void Describe(ClassInfo<UINpcEntity> &c) { c.Base<UIBaseGameEntity>(); }
};

}
