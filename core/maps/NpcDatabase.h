#pragma once

#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class BaseMapInfo;
class BaseNpcDialog;
class BaseNpcDialogGraph;
class INpcEntity;

struct Npc
{
	Ref<INpcEntity> entityPrefab; // template
	Vector3 position = Zero;
	Vector3 rotation = Zero; // degrees
	std::string title;
	BaseNpcDialog *startDialog = nullptr;
	BaseNpcDialogGraph *graph = nullptr;
	static void Describe(ClassInfo<Npc> &c);
};

// The NPCs of one map.
struct Npcs
{
	BaseMapInfo *mapInfo = nullptr;
	std::vector<Npc> npcs;
	static void Describe(ClassInfo<Npcs> &c);
};

class NpcDatabase : public Asset
{
public:
	static void Describe(ClassInfo<NpcDatabase> &c);
	std::vector<Npcs> maps;
};

}
