#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "core/game/Registry.h"
#include "core/items/ItemTypeFilter.h"
#include "core/rules/Amounts.h"
#include "core/scene/ObjectTag.h"
#include "core/scene/PhysicsLayer.h"
#include "core/scene/SceneReference.h"
#include "core/util/DevExtUtils.h"
#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class ArmorType;
class Attribute;
class BaseCharacter;
class BaseGMCommands;
class BaseGameDatabase;
class BaseGameSaveSystem;
class BaseGameplayRule;
class BaseItem;
class BaseMapInfo;
class BaseNpcDialog;
class BaseSkill;
class CashShopDatabase;
class CashShopItem;
class DamageElement;
class Faction;
class GuildSkill;
class IBuildingEntity;
class ICharacterEntity;
class IMonsterCharacterEntity;
class INpcEntity;
class IPlayerCharacterEntity;
class IVehicleEntity;
class IWarpPortalEntity;
class IWeaponItem;
class MonsterCharacter;
class NetworkSetting;
class NewCharacterSetting;
class NpcDatabase;
class PlayerCharacter;
class PoolDescriptor;
class Quest;
class SocialSystemSetting;
class WarpPortalDatabase;
class WeaponType;
struct Npc;
struct Npcs;
struct WarpPortal;
struct WarpPortals;

enum class DimensionType
{
	Dimension3D = 0,
	Dimension2D = 1,
};

enum class CurrentPositionSaveMode
{
	UseCurrentPosition = 0,
	UseRespawnPosition = 1,
};

enum class InventorySystem
{
	Simple = 0,
	LimitSlots = 1,
};

struct Storage
{
	std::int16_t weightLimit = 0;
	std::int16_t slotLimit = 0;
	static void Describe(ClassInfo<Storage> &c);
};

// Starts the game and holds its settings. It stands in the first scene and stays for as long as the peer lives; a later
// scene that brings its own loses it at once. When it starts, its database registers all game data, by data id; then it
// calls onGameDataLoaded, if somebody set it, or opens the home scene.
class GameInstance : public Component
{
public:
	static void Describe(ClassInfo<GameInstance> &c);

	// The current peer's, or none.
	static GameInstance *Singleton();

	// Points for extensions.
	static inline DevExtHook<GameInstance> awakeHook{"GameInstance", "Awake"};
	static inline DevExtHook<GameInstance> loadedGameDataHook{"GameInstance", "LoadedGameData"};

	// --- Settings. Durations in seconds, distances in metres.

	// Where the game goes in place of the home scene when all data is there.
	std::function<void()> onGameDataLoaded;

	Talvaro::DimensionType dimensionType = Talvaro::DimensionType::Dimension3D;

	// Replaceable parts of the game. Those that are not set are made at creation.
	BaseGameSaveSystem *saveSystem = nullptr;
	BaseGameplayRule *gameplayRule = nullptr;
	BaseGMCommands *gmCommands = nullptr;
	Talvaro::NetworkSetting *networkSetting = nullptr;
	Talvaro::SocialSystemSetting *socialSystemSetting = nullptr;

	int respawnCost = 0;
	float waveIntervalDay = 1.0f; // in days of the game between two waves of monsters
	float availableSwimDepth = 3.0f;
	bool showTut = false;

	// Templates.
	Ref<SceneObject> itemDropEntityPrefab;
	Ref<SceneObject> warpPortalEntityPrefab;
	Ref<SceneObject> uiSceneGameplayPrefab;
	Ref<SceneObject> uiSceneGameplayMobilePrefab;
	Ref<SceneObject> defaultControllerPrefab;
	Ref<SceneObject> serverCharacterPrefab; // looks around on a server with a window
	std::vector<Ref<SceneObject>> owningCharacterObjects;
	std::vector<Ref<SceneObject>> owningCharacterMiniMapObjects;
	std::vector<Ref<SceneObject>> nonOwningCharacterMiniMapObjects;
	std::vector<Ref<SceneObject>> monsterCharacterMiniMapObjects;
	std::vector<Ref<SceneObject>> npcMiniMapObjects;
	Ref<SceneObject> owningCharacterUI;
	Ref<SceneObject> nonOwningCharacterUI;
	Ref<SceneObject> monsterCharacterUI;
	Ref<SceneObject> npcUI;
	Ref<SceneObject> npcQuestIndicator;

	BaseItem *defaultWeaponItem = nullptr;         // in the hand of who holds nothing
	DamageElement *defaultDamageElement = nullptr; // of damage that names none
	std::vector<Ref<PoolDescriptor>> defaultDamageHitEffects;
	std::vector<int> expTree; // experience for the next level, from level 1 on

	BaseGameDatabase *gameDatabase = nullptr;
	Talvaro::WarpPortalDatabase *warpPortalDatabase = nullptr;
	Talvaro::NpcDatabase *npcDatabase = nullptr;
	Talvaro::CashShopDatabase *cashShopDatabase = nullptr;

	CurrentPositionSaveMode currentPositionSaveMode = CurrentPositionSaveMode::UseCurrentPosition;

	ObjectTag playerTag, monsterTag, npcTag, itemDropTag, buildingTag, harvestableTag;
	PhysicsLayer characterLayer, itemDropLayer, buildingLayer, harvestableLayer;
	std::vector<PhysicsLayer> nonTargetingLayers;

	float itemAppearDuration = 60.0f;
	float itemLootLockDuration = 5.0f; // for those who earned it
	float dealingRequestDuration = 5.0f;
	float pickUpItemDistance = 1.0f;
	float dropDistance = 1.0f;
	float conversationDistance = 1.0f; // also to buildings, doors and storages
	float localChatDistance = 10.0f;
	float combatTextDistance = 20.0f;
	std::uint8_t maxEquipWeaponSet = 2;
	ItemTypeFilter dismantleFilter{.includeArmor = true, .includeWeapon = true, .includeShield = true};
	bool canRefineItemByPlayer = false; // without an NPC
	bool canDismantleItemByPlayer = false;
	Talvaro::InventorySystem inventorySystem = Talvaro::InventorySystem::Simple;
	std::int16_t baseSlotLimit = 0;
	Storage playerStorage, guildStorage;
	float minSummonDistance = 2.0f, maxSummonDistance = 3.0f;
	float minFollowSummonerDistance = 5.0f, maxFollowSummonerDistance = 10.0f;
	float petDeadLockDuration = 60.0f, petUnSummonLockDuration = 30.0f;
	float joinInstanceMapDistance = 20.0f;
	Ref<PoolDescriptor> levelUpEffect;

	Talvaro::NewCharacterSetting *newCharacterSetting = nullptr;
	// Of a new character when there is no newCharacterSetting.
	int startGold = 0;
	std::vector<ItemAmount> startItems;

	SceneReference homeScene, homeMobileScene;
	int minCharacterNameLength = 2, maxCharacterNameLength = 16;
	std::uint8_t maxCharacterSaves = 5;
	int cash = 0; // of the player of this device, shared by all its characters

	// --- What the settings come to.

	Talvaro::DimensionType DimensionType() const { return dimensionType; }
	BaseGameSaveSystem *SaveSystem() const { return saveSystem; }
	BaseGameplayRule *GameplayRule() const { return gameplayRule; }
	BaseGMCommands *GMCommands() const { return gmCommands; }
	BaseGameDatabase *GameDatabase() const { return gameDatabase; }
	Talvaro::NetworkSetting *NetworkSetting() const { return networkSetting; }
	Talvaro::SocialSystemSetting *SocialSystemSetting() const { return socialSystemSetting; }
	DamageElement *DefaultDamageElement() const { return defaultDamageElement; }
	const std::vector<Ref<PoolDescriptor>> &DefaultDamageHitEffects() const { return defaultDamageHitEffects; }
	ArmorType *DefaultArmorType() const { return defaultArmorType; }
	WeaponType *DefaultWeaponType() const { return defaultWeaponType; }
	IWeaponItem *DefaultWeaponItem() const;
	const std::set<int> &NonTargetLayersValues() const { return nonTargetLayersValues; }
	bool IsLimitInventorySlot() const { return inventorySystem == Talvaro::InventorySystem::LimitSlots; }
	bool HasNewCharacterSetting() const { return newCharacterSetting != nullptr; }
	// At least one entry.
	const std::vector<int> &ExpTree();
	void SetExpTree(std::vector<int> value) { expTree = std::move(value); }
	int Cash() const { return cash; }
	void SetCash(int value) { cash = value; }
	Ref<SceneObject> UISceneGameplayPrefab() const;
	const std::string &HomeSceneName() const;
	std::vector<std::string> GetGameMapIds() const;

	// Layers as masks. Transparent effects, what rays ignore and water are in none that is made by leaving out.
	int GetTargetLayerMask() const;
	int GetDamageableLayerMask() const;
	int GetBuildLayerMask() const;
	int GetItemDropGroundDetectionLayerMask() const;
	int GetMonsterSpawnGroundDetectionLayerMask() const;
	int GetHarvestableSpawnGroundDetectionLayerMask() const;

	void SetOnGameDataLoadedCallback(std::function<void()> callback) { onGameDataLoaded = std::move(callback); }
	void LoadedGameData();   // called by the database when everything is registered
	void OnGameDataLoaded(); // opens the home scene
	void LoginErrorQuit();

	// --- Game data of the current peer, by data id. The first asset registered under a key stays.

	static Registry<int, Attribute *> &Attributes();
	static Registry<int, BaseItem *> &Items();
	static Registry<int, ArmorType *> &ArmorTypes();
	static Registry<int, WeaponType *> &WeaponTypes();
	static Registry<int, BaseCharacter *> &Characters();
	static Registry<int, PlayerCharacter *> &PlayerCharacters();   // of exactly this class
	static Registry<int, MonsterCharacter *> &MonsterCharacters(); // of exactly this class
	static Registry<int, BaseSkill *> &Skills();
	static Registry<int, BaseNpcDialog *> &NpcDialogs();
	static Registry<int, Quest *> &Quests();
	static Registry<int, GuildSkill *> &GuildSkills();
	static Registry<int, Faction *> &Factions();
	static Registry<int, CashShopItem *> &CashShopItems();
	// By map id.
	static Registry<std::string, BaseMapInfo *> &MapInfos();
	static Registry<std::string, std::vector<WarpPortal>> &MapWarpPortals();
	static Registry<std::string, std::vector<Npc>> &MapNpcs();
	// Templates: buildings by their data id, all others by template id.
	static Registry<int, Ref<IBuildingEntity>> &BuildingEntities();
	static Registry<std::uint32_t, Ref<ICharacterEntity>> &CharacterEntities();
	static Registry<std::uint32_t, Ref<IPlayerCharacterEntity>> &PlayerCharacterEntities();
	static Registry<std::uint32_t, Ref<IMonsterCharacterEntity>> &MonsterCharacterEntities();
	static Registry<std::uint32_t, Ref<IVehicleEntity>> &VehicleEntities();
	static Registry<std::uint32_t, Ref<IWarpPortalEntity>> &WarpPortalEntities();
	static Registry<std::uint32_t, Ref<INpcEntity>> &NpcEntities();
	// Of which copies are made ahead.
	static const std::vector<Ref<PoolDescriptor>> &PoolingObjectPrefabs();

	// Each registers what is new in the list, brings it up to date (Validate) and then registers what it refers to.
	static void AddAttributes(const std::vector<Attribute *> &attributes);
	static void AddItems(const std::vector<BaseItem *> &items);
	static void AddArmorTypes(const std::vector<ArmorType *> &armorTypes);
	static void AddWeaponTypes(const std::vector<WeaponType *> &weaponTypes);
	static void AddCharacters(const std::vector<BaseCharacter *> &characters);
	static void AddSkills(const std::vector<BaseSkill *> &skills);
	static void AddSkills(const std::vector<SkillLevel> &skills);
	static void AddNpcDialogs(const std::vector<BaseNpcDialog *> &dialogs);
	static void AddQuests(const std::vector<Quest *> &quests);
	static void AddGuildSkills(const std::vector<GuildSkill *> &guildSkills);
	static void AddFactions(const std::vector<Faction *> &factions);
	static void AddMapInfos(const std::vector<BaseMapInfo *> &mapInfos); // those with a scene
	static void AddCharacterEntities(const std::vector<Ref<ICharacterEntity>> &templates);
	static void AddVehicleEntities(const std::vector<Ref<IVehicleEntity>> &templates);
	static void AddBuildingEntities(const std::vector<Ref<IBuildingEntity>> &templates);
	static void AddWarpPortalEntities(const std::vector<Ref<IWarpPortalEntity>> &templates);
	static void AddNpcEntities(const std::vector<Ref<INpcEntity>> &templates);
	static void AddMapWarpPortals(const std::vector<WarpPortals> &records);
	static void AddMapNpcs(const std::vector<Npcs> &records);
	static void AddPoolingObjects(const std::vector<Ref<PoolDescriptor>> &templates);
	// These have no registry.
	static void AddDamageElements(const std::vector<DamageElement *> &elements);
	static void AddDamageElements(const std::vector<DamageAmount> &amounts);
	static void AddDamageElements(const std::vector<DamageIncremental> &amounts);

protected:
	void OnCreate() override;
	void OnStart() override;

private:
	void MakeDefaults();
	Routine LoadHomeScene();

	ArmorType *defaultArmorType = nullptr;
	WeaponType *defaultWeaponType = nullptr;
	std::set<int> nonTargetLayersValues;
};

}
