#include "core/maps/NpcDatabase.h"

#include "core/contracts/BaseNpcDialog.h"
#include "core/contracts/EntityTemplates.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Npc::Describe(ClassInfo<Npc> &c)
{
	c.Fields<&Npc::entityPrefab, &Npc::position, &Npc::rotation, &Npc::title, &Npc::startDialog, &Npc::graph>();
}

void Npcs::Describe(ClassInfo<Npcs> &c)
{
	c.Fields<&Npcs::mapInfo, &Npcs::npcs>();
}

void NpcDatabase::Describe(ClassInfo<NpcDatabase> &c)
{
	c.Base<Asset>();
	c.Fields<&NpcDatabase::maps>();
}

}
