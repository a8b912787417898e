#include "core/game/GameInstance.h"

#include <algorithm>

#include "core/actors/Faction.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/PlayerCharacter.h"
#include "core/actors/Quest.h"
#include "core/contracts/BaseGMCommands.h"
#include "core/contracts/BaseGameSaveSystem.h"
#include "core/contracts/BaseNpcDialog.h"
#include "core/contracts/UiServices.h"
#include "core/game/DefaultAsset.h"
#include "core/game/GameDataConst.h"
#include "core/game/GameRegistries.h"
#include "core/game/NetworkSetting.h"
#include "core/game/NewCharacterSetting.h"
#include "core/game/ResourcesFolderGameDatabase.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/ArmorType.h"
#include "core/items/CashShopItem.h"
#include "core/items/Item.h"
#include "core/items/ItemAs.h"
#include "core/items/WeaponType.h"
#include "core/language/TextKeys.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/NpcDatabase.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/DefaultGameplayRule.h"
#include "core/scene/PoolDescriptor.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/platform/GameServices.h"

namespace Talvaro
{

void Storage::Describe(ClassInfo<Storage> &c)
{
	c.Fields<&Storage::weightLimit, &Storage::slotLimit>();
}

void GameInstance::Describe(ClassInfo<GameInstance> &c)
{
	c.Base<Component>();
	c.Fields<
		&GameInstance::dimensionType, &GameInstance::saveSystem, &GameInstance::gameplayRule, &GameInstance::gmCommands,
		&GameInstance::networkSetting, &GameInstance::socialSystemSetting, &GameInstance::respawnCost,
		&GameInstance::waveIntervalDay, &GameInstance::availableSwimDepth, &GameInstance::showTut,
		&GameInstance::itemDropEntityPrefab, &GameInstance::warpPortalEntityPrefab,
		&GameInstance::uiSceneGameplayPrefab, &GameInstance::uiSceneGameplayMobilePrefab,
		&GameInstance::defaultControllerPrefab, &GameInstance::serverCharacterPrefab,
		&GameInstance::owningCharacterObjects, &GameInstance::owningCharacterMiniMapObjects,
		&GameInstance::nonOwningCharacterMiniMapObjects, &GameInstance::monsterCharacterMiniMapObjects,
		&GameInstance::npcMiniMapObjects, &GameInstance::owningCharacterUI, &GameInstance::nonOwningCharacterUI,
		&GameInstance::monsterCharacterUI, &GameInstance::npcUI, &GameInstance::npcQuestIndicator,
		&GameInstance::defaultWeaponItem, &GameInstance::defaultDamageElement, &GameInstance::defaultDamageHitEffects,
		&GameInstance::expTree, &GameInstance::gameDatabase, &GameInstance::warpPortalDatabase,
		&GameInstance::npcDatabase, &GameInstance::cashShopDatabase, &GameInstance::currentPositionSaveMode,
		&GameInstance::playerTag, &GameInstance::monsterTag, &GameInstance::npcTag, &GameInstance::itemDropTag,
		&GameInstance::buildingTag, &GameInstance::harvestableTag, &GameInstance::characterLayer,
		&GameInstance::itemDropLayer, &GameInstance::buildingLayer, &GameInstance::harvestableLayer,
		&GameInstance::nonTargetingLayers, &GameInstance::itemAppearDuration, &GameInstance::itemLootLockDuration,
		&GameInstance::dealingRequestDuration, &GameInstance::pickUpItemDistance, &GameInstance::dropDistance,
		&GameInstance::conversationDistance, &GameInstance::maxBuildings, &GameInstance::maxSummons,
		&GameInstance::maxDroppedItems, &GameInstance::localChatDistance, &GameInstance::combatTextDistance,
		&GameInstance::minRecoveryTextAmount, &GameInstance::maxEquipWeaponSet, &GameInstance::dismantleFilter,
		&GameInstance::canRefineItemByPlayer, &GameInstance::canDismantleItemByPlayer, &GameInstance::inventorySystem,
		&GameInstance::baseSlotLimit, &GameInstance::playerStorage, &GameInstance::guildStorage,
		&GameInstance::minSummonDistance, &GameInstance::maxSummonDistance, &GameInstance::minFollowSummonerDistance,
		&GameInstance::maxFollowSummonerDistance, &GameInstance::petDeadLockDuration,
		&GameInstance::petUnSummonLockDuration, &GameInstance::joinInstanceMapDistance, &GameInstance::levelUpEffect,
		&GameInstance::newCharacterSetting, &GameInstance::startGold, &GameInstance::startItems,
		&GameInstance::homeScene, &GameInstance::homeMobileScene, &GameInstance::minCharacterNameLength,
		&GameInstance::maxCharacterNameLength, &GameInstance::maxCharacterSaves, &GameInstance::cash>();
	c.Methods<&GameInstance::LoginErrorQuit>();
}

GameInstance *GameInstance::Singleton()
{
	return GameRegistries::Current().gameInstance;
}

namespace
{

// A free function, because a duplicate GameInstance is destroyed before the sign-in completes.
Routine SignIn(Application *app)
{
	if (!co_await app->Get<GameServices>().SignIn())
		app->Get<UiServices>().ShowMessage(Localize({"UI_LOGIN_FAILED", "Login Fail"}),
										   Localize({"UI_EXIT_GAME", "Exit Game"}));
}

}

void GameInstance::OnCreate()
{
	SignIn(&App());
	App().targetFrameRate = App().settings.hasGraphics ? 60 : 30;

	auto &registries = App().Get<GameRegistries>();
	if (registries.gameInstance && registries.gameInstance != this)
	{
		Self().Destroy();
		return;
	}
	App().scenes.MakePersistent(Self());
	registries.gameInstance = this;

	CreateDefaults();
	nonTargetLayersValues.clear();
	for (const PhysicsLayer &layer : nonTargetingLayers)
		nonTargetLayersValues.insert(layer.layerIndex);
	registries.Clear();
	awakeHook(*this);
}

void GameInstance::CreateDefaults()
{
	Content &content = App().content;
	defaultArmorType = &content.Create<ArmorType>(GameDataConst::UNKNOW_ARMOR_TYPE_ID).GenerateDefaultArmorType();
	defaultWeaponType = &content.Create<WeaponType>(GameDataConst::UNKNOW_WEAPON_TYPE_ID).GenerateDefaultWeaponType();
	if (!DefaultWeaponItem())
		defaultWeaponItem =
			&content.Create<Item>(GameDataConst::DEFAULT_WEAPON_ID).GenerateDefaultItem(defaultWeaponType);
	if (!defaultDamageElement)
	{
		defaultDamageElement = &content.Create<DamageElement>(GameDataConst::DEFAULT_DAMAGE_ID);
		defaultDamageElement->title = GameDataConst::DEFAULT_DAMAGE_TITLE;
		defaultDamageElement->damageHitEffects = defaultDamageHitEffects;
	}
	if (!saveSystem)
		saveSystem = MakeDefault<BaseGameSaveSystem>(App());
	if (!gameplayRule)
		gameplayRule = &content.Create<DefaultGameplayRule>("DefaultGameplayRule");
	if (!gmCommands)
		gmCommands = MakeDefault<BaseGMCommands>(App());
	if (!gameDatabase)
		gameDatabase = &content.Create<ResourcesFolderGameDatabase>("ResourcesFolderGameDatabase");
	if (!networkSetting)
		networkSetting = &content.Create<NetworkSetting>("NetworkSetting");
	if (!socialSystemSetting)
		socialSystemSetting = &content.Create<SocialSystemSetting>("SocialSystemSetting");
}

void GameInstance::OnStart()
{
	gameDatabase->LoadData(*this);
}

void GameInstance::LoadedGameData()
{
	loadedGameDataHook(*this);
	AddItems({defaultWeaponItem});
	AddWeaponTypes({defaultWeaponType});
	AddPoolingObjects({levelUpEffect});
	AddPoolingObjects(defaultDamageHitEffects);
	if (warpPortalDatabase)
		AddMapWarpPortals(warpPortalDatabase->maps);
	if (npcDatabase)
		AddMapNpcs(npcDatabase->maps);
	CashShopItems().Clear();
	if (cashShopDatabase)
		for (CashShopItem *item : cashShopDatabase->cashStopItems)
			if (item)
				CashShopItems().Add(item->DataId(), item);
	App().Get<GameRegistries>().LogSizes();

	if (onGameDataLoaded)
		onGameDataLoaded();
	else
		OnGameDataLoaded();
}

void GameInstance::OnGameDataLoaded()
{
	LoadHomeScene();
}

Routine GameInstance::LoadHomeScene()
{
	const std::string name = HomeSceneName();
	if (const auto &loadScene = App().Get<UiServices>().loadScene)
		co_await loadScene(name);
	else
		co_await App().scenes.Load(name);
}

void GameInstance::LoginErrorQuit()
{
	App().Quit();
}

IWeaponItem *GameInstance::DefaultWeaponItem() const
{
	return ItemAs<IWeaponItem>(defaultWeaponItem);
}

const std::vector<int> &GameInstance::ExpTree()
{
	if (expTree.empty())
		expTree = {0};
	return expTree;
}

Ref<SceneObject> GameInstance::UISceneGameplayPrefab() const
{
	return App().settings.isMobile && uiSceneGameplayMobilePrefab ? uiSceneGameplayMobilePrefab : uiSceneGameplayPrefab;
}

const std::string &GameInstance::HomeSceneName() const
{
	return App().settings.isMobile && homeMobileScene.IsSet() ? homeMobileScene.sceneName : homeScene.sceneName;
}

std::vector<std::string> GameInstance::GetGameMapIds() const
{
	std::vector<std::string> ids;
	for (const auto &[id, map] : MapInfos())
		if (map && !map->Id().empty() && std::ranges::find(ids, map->Id()) == ids.end())
			ids.push_back(map->Id());
	return ids;
}

namespace
{

// All layers except the given ones and the transparent-effects, ignore-raycast and water layers.
template <class... Masks> int AllLayersExcept(Masks... masks)
{
	const std::uint32_t alwaysExcluded =
		1u << Layers::TransparentEffects | 1u << Layers::IgnoreRaycasts | 1u << Layers::Water;
	return static_cast<int>(~(std::uint32_t{0} | ... | masks) & ~alwaysExcluded);
}

}

int GameInstance::GetTargetLayerMask() const
{
	std::uint32_t nonTargeting = 0;
	for (const PhysicsLayer &layer : nonTargetingLayers)
		nonTargeting |= layer.Mask();
	return AllLayersExcept(nonTargeting);
}

int GameInstance::GetDamageableLayerMask() const
{
	return static_cast<int>(characterLayer.Mask() | buildingLayer.Mask() | harvestableLayer.Mask());
}

int GameInstance::GetBuildLayerMask() const
{
	return AllLayersExcept(characterLayer.Mask(), itemDropLayer.Mask(), harvestableLayer.Mask());
}

int GameInstance::GetItemDropGroundDetectionLayerMask() const
{
	return AllLayersExcept(characterLayer.Mask(), itemDropLayer.Mask());
}

int GameInstance::GetMonsterSpawnGroundDetectionLayerMask() const
{
	return AllLayersExcept(buildingLayer.Mask());
}

int GameInstance::GetHarvestableSpawnGroundDetectionLayerMask() const
{
	return AllLayersExcept(characterLayer.Mask(), itemDropLayer.Mask(), buildingLayer.Mask(), harvestableLayer.Mask());
}

}
