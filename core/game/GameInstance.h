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

// Bootstraps the game and holds its settings. It is placed in the first scene and persists across scene loads; a
// duplicate in a later scene destroys itself. On start its database registers all game data by data id; then it calls
// onGameDataLoaded if set, and otherwise loads the home scene.
class GameInstance : public Component
{
public:
	static void Describe(ClassInfo<GameInstance> &c);

	// The current peer's instance, or null.
	static GameInstance *Singleton();

	// Extension hooks.
	static inline DevExtHook<GameInstance> awakeHook{"GameInstance", "Awake"};
	static inline DevExtHook<GameInstance> loadedGameDataHook{"GameInstance", "LoadedGameData"};

	// --- Settings. Durations in seconds, distances in metres.

	// Called instead of loading the home scene once all game data is registered.
	std::function<void()> onGameDataLoaded;

	DimensionType dimensionType = DimensionType::Dimension3D;

	// Replaceable systems. Unset ones get a default implementation on creation.
	BaseGameSaveSystem *saveSystem = nullptr;
	BaseGameplayRule *gameplayRule = nullptr;
	BaseGMCommands *gmCommands = nullptr;
	NetworkSetting *networkSetting = nullptr;
	SocialSystemSetting *socialSystemSetting = nullptr;

	int respawnCost = 0;
	float waveIntervalDay = 1.0f; // in-game days between monster waves
	float availableSwimDepth = 3.0f;
	bool showTut = false;

	// Templates.
	Ref<SceneObject> itemDropEntityPrefab;
	Ref<SceneObject> warpPortalEntityPrefab;
	Ref<SceneObject> uiSceneGameplayPrefab;
	Ref<SceneObject> uiSceneGameplayMobilePrefab;
	Ref<SceneObject> defaultControllerPrefab;
	Ref<SceneObject> serverCharacterPrefab; // spectator for a server that has a window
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

	BaseItem *defaultWeaponItem = nullptr;         // used when unarmed
	DamageElement *defaultDamageElement = nullptr; // for damage without an element
	std::vector<Ref<PoolDescriptor>> defaultDamageHitEffects;
	std::vector<int> expTree; // experience needed for each level-up, starting at level 1

	BaseGameDatabase *gameDatabase = nullptr;
	WarpPortalDatabase *warpPortalDatabase = nullptr;
	NpcDatabase *npcDatabase = nullptr;
	CashShopDatabase *cashShopDatabase = nullptr;

	CurrentPositionSaveMode currentPositionSaveMode = CurrentPositionSaveMode::UseCurrentPosition;

	ObjectTag playerTag, monsterTag, npcTag, itemDropTag, buildingTag, harvestableTag;
	PhysicsLayer characterLayer, itemDropLayer, buildingLayer, harvestableLayer;
	std::vector<PhysicsLayer> nonTargetingLayers;

	float itemAppearDuration = 60.0f;
	float itemLootLockDuration = 5.0f; // only the rightful looters may pick it up
	float dealingRequestDuration = 5.0f;
	float pickUpItemDistance = 1.0f;
	float dropDistance = 1.0f;
	float conversationDistance = 1.0f; // also for buildings, doors and storages
	// What a player may have at a time; 0 is no limit.
	int maxBuildings = 0;    // on a map
	int maxSummons = 0;      // of any type; a new pet then replaces the oldest
	int maxDroppedItems = 0; // stacks on the ground of a map; another one then replaces the oldest
	float localChatDistance = 10.0f;
	float combatTextDistance = 20.0f;
	int minRecoveryTextAmount = 0; // smaller recoveries, such as regeneration and hunger, only move the gauges
	std::uint8_t maxEquipWeaponSet = 2;
	ItemTypeFilter dismantleFilter{.includeArmor = true, .includeWeapon = true, .includeShield = true};
	bool canRefineItemByPlayer = false; // without an NPC
	bool canDismantleItemByPlayer = false;
	InventorySystem inventorySystem = InventorySystem::Simple;
	std::int16_t baseSlotLimit = 0;
	Storage playerStorage, guildStorage;
	float minSummonDistance = 2.0f, maxSummonDistance = 3.0f;
	float minFollowSummonerDistance = 5.0f, maxFollowSummonerDistance = 10.0f;
	float petDeadLockDuration = 60.0f, petUnSummonLockDuration = 30.0f;
	float joinInstanceMapDistance = 20.0f;
	Ref<PoolDescriptor> levelUpEffect;

	NewCharacterSetting *newCharacterSetting = nullptr;
	// For new characters when newCharacterSetting is unset.
	int startGold = 0;
	std::vector<ItemAmount> startItems;

	SceneReference homeScene, homeMobileScene;
	int minCharacterNameLength = 2, maxCharacterNameLength = 16;
	std::uint8_t maxCharacterSaves = 5;
	int cash = 0; // the local player's, shared by all their characters

	// --- Accessors and derived values.

	DimensionType GetDimensionType() const { return dimensionType; }
	BaseGameSaveSystem *SaveSystem() const { return saveSystem; }
	BaseGameplayRule *GameplayRule() const { return gameplayRule; }
	BaseGMCommands *GMCommands() const { return gmCommands; }
	BaseGameDatabase *GetGameDatabase() const { return gameDatabase; }
	NetworkSetting *GetNetworkSetting() const { return networkSetting; }
	SocialSystemSetting *GetSocialSystemSetting() const { return socialSystemSetting; }
	DamageElement *DefaultDamageElement() const { return defaultDamageElement; }
	const std::vector<Ref<PoolDescriptor>> &DefaultDamageHitEffects() const { return defaultDamageHitEffects; }
	ArmorType *DefaultArmorType() const { return defaultArmorType; }
	WeaponType *DefaultWeaponType() const { return defaultWeaponType; }
	IWeaponItem *DefaultWeaponItem() const;
	const std::set<int> &NonTargetLayersValues() const { return nonTargetLayersValues; }
	bool IsLimitInventorySlot() const { return inventorySystem == InventorySystem::LimitSlots; }
	bool HasNewCharacterSetting() const { return newCharacterSetting != nullptr; }
	// Never empty.
	const std::vector<int> &ExpTree();
	void SetExpTree(std::vector<int> value) { expTree = std::move(value); }
	int Cash() const { return cash; }
	void SetCash(int value) { cash = value; }
	Ref<SceneObject> UISceneGameplayPrefab() const;
	const std::string &HomeSceneName() const;
	std::vector<std::string> GetGameMapIds() const;

	// Layer masks. All but the damageable mask exclude the transparent-effects, ignore-raycast and water layers.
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
	// The templates whose pools are prewarmed.
	static const std::vector<Ref<PoolDescriptor>> &PoolingObjectPrefabs();

	// Each function skips assets that are already registered, migrates the others (Validate), registers them and then
	// registers their dependencies.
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
	static void AddMapInfos(const std::vector<BaseMapInfo *> &mapInfos); // skips maps without a scene
	static void AddCharacterEntities(const std::vector<Ref<ICharacterEntity>> &templates);
	static void AddVehicleEntities(const std::vector<Ref<IVehicleEntity>> &templates);
	static void AddBuildingEntities(const std::vector<Ref<IBuildingEntity>> &templates);
	static void AddWarpPortalEntities(const std::vector<Ref<IWarpPortalEntity>> &templates);
	static void AddNpcEntities(const std::vector<Ref<INpcEntity>> &templates);
	static void AddMapWarpPortals(const std::vector<WarpPortals> &records);
	static void AddMapNpcs(const std::vector<Npcs> &records);
	static void AddPoolingObjects(const std::vector<Ref<PoolDescriptor>> &templates);
	// Damage elements have no registry: these only validate them and register their dependencies.
	static void AddDamageElements(const std::vector<DamageElement *> &elements);
	static void AddDamageElements(const std::vector<DamageAmount> &amounts);
	static void AddDamageElements(const std::vector<DamageIncremental> &amounts);

protected:
	void OnCreate() override;
	void OnStart() override;

private:
	void CreateDefaults();
	Routine LoadHomeScene();

	ArmorType *defaultArmorType = nullptr;
	WeaponType *defaultWeaponType = nullptr;
	std::set<int> nonTargetLayersValues;
};

}
