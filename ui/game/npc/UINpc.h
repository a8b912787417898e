#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class NpcEntity;

// For a button that talks to the NPC named "Npc01", as if the player had clicked on them.
class UINpc : public Component
{
public:
	static void Describe(ClassInfo<UINpc> &c);

	Ref<NpcEntity> targetNpc; // the one found last

	void CallNPC();
};

}
