#include "core/maps/NpcDatabase.h"

#include "core/contracts/BaseNpcDialog.h"
#include "core/contracts/EntityTemplates.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Npc::Describe(ClassInfo<Npc> &c)
{
	c.Field("entityPrefab", &Npc::entityPrefab);
	c.Field("position", &Npc::position);
	c.Field("rotation", &Npc::rotation);
	c.Field("title", &Npc::title);
	c.Field("startDialog", &Npc::startDialog);
	c.Field("graph", &Npc::graph);
}

void Npcs::Describe(ClassInfo<Npcs> &c)
{
	c.Field("mapInfo", &Npcs::mapInfo);
	c.Field("npcs", &Npcs::npcs);
}

void NpcDatabase::Describe(ClassInfo<NpcDatabase> &c)
{
	c.Base<Asset>();
	c.Field("maps", &NpcDatabase::maps);
}

}
