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
	Ref<SceneObject> button;  // on enabling, it is activated only if the NPC is there

	void CallNPC();

protected:
	void OnEnable() override { FindNpc(); }

private:
	void FindNpc();
};

}
