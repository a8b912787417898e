/*
 * Stores the game data of a peer and implements the static lookups and Add functions of
 * GameInstance on top of it. A lookup goes through Current, which finds the registries of the
 * running peer, so the same static call reaches different data under different peers. Most assets
 * are recorded under a key first and then asked to prepare their related data, which can lead back
 * into the Add functions. Character templates and the portal and NPC records of maps are taken
 * apart into lists that go to further Add functions, where nulls and repeats drop out.
 */
#include "core/game/GameRegistries.h"

#include <algorithm>

#include <fmt/core.h>

#include "core/actors/BaseCharacter.h"
#include "core/actors/Faction.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/PlayerCharacter.h"
#include "core/actors/Quest.h"
#include "core/contracts/BaseNpcDialog.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/items/ArmorType.h"
#include "core/items/BaseItem.h"
#include "core/items/WeaponType.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/scene/PoolDescriptor.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/CurrentPeer.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// One-entry cache: game data is looked up many times per frame, and the current peer rarely changes in between.
constinit thread_local Application *cachedPeer = nullptr;
// Meaningful only while `cachedPeer` is set; the destructor resets just the peer.
constinit thread_local GameRegistries *cachedRegistries = nullptr;

}

GameRegistries &GameRegistries::Current()
{
	// The null test matters when no peer is current: both pointers would then be null and compare
	// equal, and an unset `cachedRegistries` would be dereferenced.
	if (cachedPeer != Detail::currentPeer || !cachedPeer) [[unlikely]]
	{
		Application &peer = Application::Current();
		// The peer is recorded after this lookup, so an exception here cannot leave a new peer
		// paired with the registries of the previous one.
		cachedRegistries = &peer.Get<GameRegistries>();
		cachedPeer = &peer;
	}
	return *cachedRegistries;
}

GameRegistries::~GameRegistries()
{
	// Without this reset, a later peer created at the same address would match the cache and get
	// the destroyed registries. The temporary in Clear has another address and leaves the cache
	// alone.
	if (cachedRegistries == this)
		cachedPeer = nullptr;
}

void GameRegistries::Clear()
{
	// Held in a local because the assignment below replaces the members. The object itself keeps
	// its address, so the pointer cached by Current remains valid after clearing.
	const Ref<GameInstance> kept = gameInstance;
	*this = GameRegistries();
	gameInstance = kept;
}

void GameRegistries::LogSizes() const
{
	std::string text;
	// The separator depends on the text so far: 3 attributes and then 12 items give "3 attributes,
	// 12 items".
	const auto add = [&](std::string_view name, std::size_t size)
	{ text += fmt::format("{}{} {}", text.empty() ? "" : ", ", size, name); };
	add("attributes", attributes.Count());
	add("items", items.Count());
	add("armor types", armorTypes.Count());
	add("weapon types", weaponTypes.Count());
	add("characters", characters.Count());
	add("player characters", playerCharacters.Count());
	add("monster characters", monsterCharacters.Count());
	add("skills", skills.Count());
	add("guild skills", guildSkills.Count());
	add("quests", quests.Count());
	add("NPC dialogs", npcDialogs.Count());
	add("factions", factions.Count());
	add("cash shop items", cashShopItems.Count());
	add("maps", mapInfos.Count());
	add("maps with portals", mapWarpPortals.Count());
	add("maps with NPCs", mapNpcs.Count());
	add("building templates", buildingEntities.Count());
	add("character templates", characterEntities.Count());
	add("player templates", playerCharacterEntities.Count());
	add("monster templates", monsterCharacterEntities.Count());
	add("vehicle templates", vehicleEntities.Count());
	add("portal templates", warpPortalEntities.Count());
	add("NPC templates", npcEntities.Count());
	add("pooled templates", poolingObjectPrefabs.size());
	LogInfo("[GameInstance] Game data: {}", text);
}

namespace
{

// Each element is added before its dependencies are registered, so reference cycles terminate.
template <class Key, class T, class Source, class F>
void AddAll(Registry<Key, T *> &registry, const std::vector<Source *> &elements, F &&keyOf)
{
	// Null entries are skipped, so callers may pass on optional references unchecked. Of two
	// elements with the same key, say 7, the second is passed over entirely: it is neither
	// validated nor asked for its dependencies.
	for (Source *element : elements)
	{
		if (!element)
			continue;
		const Key key = keyOf(*element);
		if (registry.Contains(key))
			continue;
		// The second pass runs only when the first reports a correction, so an element that needs
		// none is validated once.
		if (element->Validate())
			element->Validate(); // items and skills may stop at their first correction
		registry.Add(key, element);
		// This may re-enter AddAll. If A refers to B and B back to A, the inner call for A stops
		// at the Contains check, because A was added one line earlier.
		element->PrepareRelatesData();
	}
}

// Shorthand for registries keyed by data id. Maps are keyed by a string and pass their own key
// function.
template <class T> void AddAll(Registry<int, T *> &registry, const std::vector<T *> &elements)
{
	AddAll(registry, elements, [](const T &element) { return element.DataId(); });
}

template <class T> std::uint32_t TemplateIdOf(const Ref<T> &prefab)
{
	// T is an interface that need not derive from Component, hence the dynamic cast across the
	// object. A template that is no Component yields 0.
	const auto *component = dynamic_cast<const Component *>(prefab.Get());
	return component ? component->Self().TemplateId() : 0;
}

template <class T> void AddTemplates(Registry<std::uint32_t, Ref<T>> &registry, const std::vector<Ref<T>> &templates)
{
	// Unlike AddAll, this neither validates the templates nor asks them for dependencies.
	for (const Ref<T> &prefab : templates)
		if (prefab)
			registry.Add(TemplateIdOf(prefab), prefab);
}

// Works for any entry type with a `damageElement` field. Unset elements may go into the list,
// since the overload called here skips nulls.
template <class Entry> void AddElementsOf(const std::vector<Entry> &entries)
{
	std::vector<DamageElement *> elements;
	for (const Entry &entry : entries)
		elements.push_back(entry.damageElement);
	GameInstance::AddDamageElements(elements);
}

}

// This accessor and those below resolve the peer anew on each call. Do not keep the returned
// reference across a change of peer: it would still point to the data of the former one.
Registry<int, Attribute *> &GameInstance::Attributes()
{
	return GameRegistries::Current().attributes;
}
Registry<int, BaseItem *> &GameInstance::Items()
{
	return GameRegistries::Current().items;
}
Registry<int, ArmorType *> &GameInstance::ArmorTypes()
{
	return GameRegistries::Current().armorTypes;
}
Registry<int, WeaponType *> &GameInstance::WeaponTypes()
{
	return GameRegistries::Current().weaponTypes;
}
Registry<int, BaseCharacter *> &GameInstance::Characters()
{
	return GameRegistries::Current().characters;
}
Registry<int, PlayerCharacter *> &GameInstance::PlayerCharacters()
{
	return GameRegistries::Current().playerCharacters;
}
Registry<int, MonsterCharacter *> &GameInstance::MonsterCharacters()
{
	return GameRegistries::Current().monsterCharacters;
}
Registry<int, BaseSkill *> &GameInstance::Skills()
{
	return GameRegistries::Current().skills;
}
Registry<int, BaseNpcDialog *> &GameInstance::NpcDialogs()
{
	return GameRegistries::Current().npcDialogs;
}
Registry<int, Quest *> &GameInstance::Quests()
{
	return GameRegistries::Current().quests;
}
Registry<int, GuildSkill *> &GameInstance::GuildSkills()
{
	return GameRegistries::Current().guildSkills;
}
Registry<int, Faction *> &GameInstance::Factions()
{
	return GameRegistries::Current().factions;
}
Registry<int, CashShopItem *> &GameInstance::CashShopItems()
{
	return GameRegistries::Current().cashShopItems;
}
Registry<std::string, BaseMapInfo *> &GameInstance::MapInfos()
{
	return GameRegistries::Current().mapInfos;
}
Registry<std::string, std::vector<WarpPortal>> &GameInstance::MapWarpPortals()
{
	return GameRegistries::Current().mapWarpPortals;
}
Registry<std::string, std::vector<Npc>> &GameInstance::MapNpcs()
{
	return GameRegistries::Current().mapNpcs;
}
Registry<int, Ref<IBuildingEntity>> &GameInstance::BuildingEntities()
{
	return GameRegistries::Current().buildingEntities;
}
// Player and monster templates are listed here as well as in their own registries.
Registry<std::uint32_t, Ref<ICharacterEntity>> &GameInstance::CharacterEntities()
{
	return GameRegistries::Current().characterEntities;
}
Registry<std::uint32_t, Ref<IPlayerCharacterEntity>> &GameInstance::PlayerCharacterEntities()
{
	return GameRegistries::Current().playerCharacterEntities;
}
Registry<std::uint32_t, Ref<IMonsterCharacterEntity>> &GameInstance::MonsterCharacterEntities()
{
	return GameRegistries::Current().monsterCharacterEntities;
}
Registry<std::uint32_t, Ref<IVehicleEntity>> &GameInstance::VehicleEntities()
{
	return GameRegistries::Current().vehicleEntities;
}
Registry<std::uint32_t, Ref<IWarpPortalEntity>> &GameInstance::WarpPortalEntities()
{
	return GameRegistries::Current().warpPortalEntities;
}
Registry<std::uint32_t, Ref<INpcEntity>> &GameInstance::NpcEntities()
{
	return GameRegistries::Current().npcEntities;
}
// Read-only, because additions have to pass the duplicate check in AddPoolingObjects.
const std::vector<Ref<PoolDescriptor>> &GameInstance::PoolingObjectPrefabs()
{
	return GameRegistries::Current().poolingObjectPrefabs;
}

void GameInstance::AddAttributes(const std::vector<Attribute *> &attributes)
{
	AddAll(Attributes(), attributes);
}
void GameInstance::AddItems(const std::vector<BaseItem *> &items)
{
	AddAll(Items(), items);
}
void GameInstance::AddArmorTypes(const std::vector<ArmorType *> &armorTypes)
{
	AddAll(ArmorTypes(), armorTypes);
}
void GameInstance::AddWeaponTypes(const std::vector<WeaponType *> &weaponTypes)
{
	AddAll(WeaponTypes(), weaponTypes);
}
void GameInstance::AddNpcDialogs(const std::vector<BaseNpcDialog *> &dialogs)
{
	AddAll(NpcDialogs(), dialogs);
}
void GameInstance::AddQuests(const std::vector<Quest *> &quests)
{
	AddAll(Quests(), quests);
}
void GameInstance::AddGuildSkills(const std::vector<GuildSkill *> &guildSkills)
{
	AddAll(GuildSkills(), guildSkills);
}
void GameInstance::AddFactions(const std::vector<Faction *> &factions)
{
	AddAll(Factions(), factions);
}
void GameInstance::AddSkills(const std::vector<BaseSkill *> &skills)
{
	AddAll(Skills(), skills);
}

// The level plays no part: a skill listed at levels 1 and 3 is registered once.
void GameInstance::AddSkills(const std::vector<SkillLevel> &skills)
{
	std::vector<BaseSkill *> list;
	for (const SkillLevel &entry : skills)
		list.push_back(entry.skill);
	AddSkills(list);
}

void GameInstance::AddCharacters(const std::vector<BaseCharacter *> &characters)
{
	for (BaseCharacter *character : characters)
	{
		if (!character)
			continue;
		const int dataId = character->DataId();
		if (Characters().Contains(dataId))
			continue;
		character->Validate();
		Characters().Add(dataId, character);
		// The types are compared for identity, so an instance of a derived class appears in
		// Characters only. Both specific registries are filled before the dependencies are
		// prepared, so code reached from there already finds the character.
		if (&character->Type() == &TypeOf<PlayerCharacter>())
			PlayerCharacters().Add(dataId, static_cast<PlayerCharacter *>(character));
		else if (&character->Type() == &TypeOf<MonsterCharacter>())
			MonsterCharacters().Add(dataId, static_cast<MonsterCharacter *>(character));
		character->PrepareRelatesData();
	}
}

void GameInstance::AddMapInfos(const std::vector<BaseMapInfo *> &mapInfos)
{
	std::vector<BaseMapInfo *> playable;
	std::ranges::copy_if(mapInfos, std::back_inserter(playable), MapInfoExtension::IsSceneSet);
	AddAll(MapInfos(), playable, [](const BaseMapInfo &map) { return map.Id(); });
}

void GameInstance::AddCharacterEntities(const std::vector<Ref<ICharacterEntity>> &templates)
{
	std::vector<BaseCharacter *> characters;
	for (const Ref<ICharacterEntity> &prefab : templates)
	{
		// Add returns false for a template that is already registered, which also keeps its
		// characters from being collected again.
		if (!prefab || !CharacterEntities().Add(TemplateIdOf(prefab), prefab))
			continue;
		if (auto *player = dynamic_cast<IPlayerCharacterEntity *>(prefab.Get()))
		{
			PlayerCharacterEntities().Add(TemplateIdOf(prefab), player);
			characters.insert(characters.end(), player->PlayerCharacters().begin(), player->PlayerCharacters().end());
		}
		else if (auto *monster = dynamic_cast<IMonsterCharacterEntity *>(prefab.Get()))
		{
			MonsterCharacterEntities().Add(TemplateIdOf(prefab), monster);
			characters.push_back(monster->GetMonsterCharacter());
		}
	}
	// Registered after the loop, so that dependencies of these characters find all templates of
	// this batch in place. A monster template without a character adds a null, which is skipped
	// there.
	AddCharacters(characters);
}

void GameInstance::AddVehicleEntities(const std::vector<Ref<IVehicleEntity>> &templates)
{
	AddTemplates(VehicleEntities(), templates);
}

void GameInstance::AddBuildingEntities(const std::vector<Ref<IBuildingEntity>> &templates)
{
	// The data id is the key, and only a newly added building prepares its dependencies. Adding it
	// first ends the recursion if they lead back to it.
	for (const Ref<IBuildingEntity> &prefab : templates)
		if (prefab && BuildingEntities().Add(prefab->DataId(), prefab))
			prefab->PrepareRelatesData();
}

void GameInstance::AddWarpPortalEntities(const std::vector<Ref<IWarpPortalEntity>> &templates)
{
	AddTemplates(WarpPortalEntities(), templates);
}

void GameInstance::AddNpcEntities(const std::vector<Ref<INpcEntity>> &templates)
{
	AddTemplates(NpcEntities(), templates);
}

void GameInstance::AddMapWarpPortals(const std::vector<WarpPortals> &records)
{
	std::vector<Ref<IWarpPortalEntity>> templates;
	for (const WarpPortals &record : records)
	{
		if (!record.mapInfo)
			continue;
		// Records for the same map accumulate: one with 2 portals followed by one with 3 leaves 5
		// in the list. Portals are not compared, so passing a record twice lists its portals
		// twice.
		std::vector<WarpPortal> &portals = MapWarpPortals()[record.mapInfo->Id()];
		for (const WarpPortal &portal : record.warpPortals)
		{
			portals.push_back(portal);
			templates.push_back(portal.entityPrefab);
		}
	}
	AddWarpPortalEntities(templates);
}

void GameInstance::AddMapNpcs(const std::vector<Npcs> &records)
{
	std::vector<Ref<INpcEntity>> templates;
	std::vector<BaseNpcDialog *> dialogs;
	for (const Npcs &record : records)
	{
		if (!record.mapInfo)
			continue;
		std::vector<Npc> &npcs = MapNpcs()[record.mapInfo->Id()];
		for (const Npc &npc : record.npcs)
		{
			npcs.push_back(npc);
			templates.push_back(npc.entityPrefab);
			// The start dialog may also occur in the graph; AddNpcDialogs drops the repeat, as
			// well as a null.
			dialogs.push_back(npc.startDialog);
			if (!npc.graph)
				continue;
			const std::vector<BaseNpcDialog *> graphDialogs = npc.graph->GetDialogs();
			dialogs.insert(dialogs.end(), graphDialogs.begin(), graphDialogs.end());
		}
	}
	AddNpcEntities(templates);
	AddNpcDialogs(dialogs);
}

void GameInstance::AddPoolingObjects(const std::vector<Ref<PoolDescriptor>> &templates)
{
	// A plain list without keys, in order of first appearance; the search compares the references
	// themselves.
	std::vector<Ref<PoolDescriptor>> &prefabs = GameRegistries::Current().poolingObjectPrefabs;
	for (const Ref<PoolDescriptor> &prefab : templates)
		if (prefab && std::ranges::find(prefabs, prefab) == prefabs.end())
			prefabs.push_back(prefab);
}

void GameInstance::AddDamageElements(const std::vector<DamageElement *> &elements)
{
	// With no registry to consult, nothing marks an element as done. One that occurs in two
	// amounts goes through both calls twice, so Validate and PrepareRelatesData must tolerate
	// repetition.
	for (DamageElement *element : elements)
		if (element)
		{
			element->Validate();
			element->PrepareRelatesData();
		}
}

void GameInstance::AddDamageElements(const std::vector<DamageAmount> &amounts)
{
	AddElementsOf(amounts);
}
void GameInstance::AddDamageElements(const std::vector<DamageIncremental> &amounts)
{
	AddElementsOf(amounts);
}

}
