#pragma once

#include "core/game/GameInstance.h"
#include "core/maps/NpcDatabase.h"
#include "core/maps/WarpPortalDatabase.h"

namespace Talvaro
{

// One peer's game data registries. Other code accesses them through GameInstance.
struct GameRegistries
{
	Ref<GameInstance> gameInstance;

	Registry<int, Attribute *> attributes;
	Registry<int, BaseItem *> items;
	Registry<int, ArmorType *> armorTypes;
	Registry<int, WeaponType *> weaponTypes;
	Registry<int, BaseCharacter *> characters;
	Registry<int, PlayerCharacter *> playerCharacters;
	Registry<int, MonsterCharacter *> monsterCharacters;
	Registry<int, BaseSkill *> skills;
	Registry<int, BaseNpcDialog *> npcDialogs;
	Registry<int, Quest *> quests;
	Registry<int, GuildSkill *> guildSkills;
	Registry<int, Faction *> factions;
	Registry<int, CashShopItem *> cashShopItems;
	Registry<std::string, BaseMapInfo *> mapInfos;
	Registry<std::string, std::vector<WarpPortal>> mapWarpPortals;
	Registry<std::string, std::vector<Npc>> mapNpcs;
	Registry<int, Ref<IBuildingEntity>> buildingEntities;
	Registry<std::uint32_t, Ref<ICharacterEntity>> characterEntities;
	Registry<std::uint32_t, Ref<IPlayerCharacterEntity>> playerCharacterEntities;
	Registry<std::uint32_t, Ref<IMonsterCharacterEntity>> monsterCharacterEntities;
	Registry<std::uint32_t, Ref<IVehicleEntity>> vehicleEntities;
	Registry<std::uint32_t, Ref<IWarpPortalEntity>> warpPortalEntities;
	Registry<std::uint32_t, Ref<INpcEntity>> npcEntities;
	std::vector<Ref<PoolDescriptor>> poolingObjectPrefabs;

	GameRegistries() = default;
	~GameRegistries();
	GameRegistries &operator=(GameRegistries &&) = default;

	static GameRegistries &Current();

	void Clear();
	void LogSizes() const;
};

}
