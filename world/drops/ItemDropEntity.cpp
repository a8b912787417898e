#include "world/drops/ItemDropEntity.h"

#include <algorithm>
#include <utility>

#include "character/inventory/CharacterItem.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/language/LanguageManager.h"
#include "core/util/GameplayUtils.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/physics/collision/Collider.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "world/buildings/BuildingEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void ItemDropEntity::Describe(ClassInfo<ItemDropEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Field("item", &ItemDropEntity::placedItem);
	c.Field("amount", &ItemDropEntity::placedAmount);
	c.Fields<&ItemDropEntity::modelContainer, &ItemDropEntity::defaultModel>();
}

ItemDropEntity *ItemDropEntity::DropItem(const BaseGameEntity &dropper, Shared<CharacterItem> item,
										 std::vector<ObjectId> looters)
{
	const GameInstance &game = *dropper.CurrentGameInstance();
	Random &random = dropper.App().random;
	const float first = random.Range(-1.0f, 1.0f) * game.dropDistance;
	const float second = random.Range(-1.0f, 1.0f) * game.dropDistance;
	const bool is3D = game.GetDimensionType() == DimensionType::Dimension3D;
	const Vector3 offset = is3D ? Vector3(first, 0.0f, second) : Vector3(first, second, 0.0f);
	const Quaternion rotation =
		is3D ? FromEuler({0.0f, static_cast<float>(random.Range(0, 360)), 0.0f}) : IdentityRotation;
	auto *drop =
		DropItem(*dropper.Manager(), dropper.Position() + offset, rotation, std::move(item), std::move(looters));
	if (drop && dynamic_cast<const BuildingEntity *>(&dropper))
		drop->isFromBuilding = true;
	return drop;
}

ItemDropEntity *ItemDropEntity::DropItem(NetworkGameManager &manager, Vector3 position, const Quaternion &rotation,
										 Shared<CharacterItem> item, std::vector<ObjectId> looters)
{
	const GameInstance &game = *GameInstance::Singleton();
	SceneObject *prefab = game.itemDropEntityPrefab;
	if (!prefab || !prefab->Get<ItemDropEntity>())
		return nullptr;

	position = GameplayUtils::FindGround(position, GroundDetectionDistance, game.GetItemDropGroundDetectionLayerMask());
	auto *drop = Instantiate(*prefab, {.position = position, .rotation = rotation}).Get<ItemDropEntity>();
	// Set before the spawn, so that the loot lock holds from the first frame and clients get the item with the object.
	drop->itemDataId = item ? item->dataId : 0;
	drop->dropData = std::move(item);
	drop->looters = std::move(looters);
	drop->dropTime = manager.App().clock.UnscaledTime();
	manager.Spawn(drop->Self());
	return drop;
}

BaseItem *ItemDropEntity::Item() const
{
	return GameInstance::Items().Find(itemDataId);
}

std::string ItemDropEntity::Title() const
{
	const BaseItem *item = Item();
	return item ? item->Title() : LanguageManager::GetUnknowTitle();
}

std::optional<Usage> ItemDropEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	return Usage{
		.action = "UI_HUD_PICK_UP", .reach = player.CurrentGameInstance()->pickUpItemDistance, .button = "PickUpItem"};
}

void ItemDropEntity::Use(BasePlayerCharacterEntity &player)
{
	player.Equipment().RequestPickupItem(GetObjectId());
}

SceneObject &ItemDropEntity::CacheModelContainer() const
{
	SceneObject *container = modelContainer;
	return container ? *container : Self();
}

bool ItemDropEntity::IsAbleToLoot(const BaseCharacterEntity &character) const
{
	if (isPickedUp)
		return false;
	return looters.empty() || std::ranges::find(looters, character.GetObjectId()) != looters.end() ||
		   App().clock.UnscaledTime() - dropTime > CurrentGameInstance()->itemLootLockDuration;
}

void ItemDropEntity::EntityAwake()
{
	BaseGameEntity::EntityAwake();
	Self().SetTag(CurrentGameInstance()->itemDropTag);
	Self().SetLayer(CurrentGameInstance()->itemDropLayer);
}

void ItemDropEntity::EntityStart()
{
	BaseGameEntity::EntityStart();
	if (IsServer() && placedItem && !dropData)
	{
		dropData = CharacterItem::Create(*placedItem, 1, placedAmount);
		itemDataId = dropData->dataId;
	}
	else if (IsServer())
		NetworkDestroy(Item() ? CurrentGameInstance()->itemAppearDuration : 0.0f);
}

void ItemDropEntity::SetupNetElements(NetworkSetup &net)
{
	BaseGameEntity::SetupNetElements(net);
	net.Field(itemDataId, {.channel = Channel::Reliable});
}

void ItemDropEntity::SetupNetwork(NetworkSetup &net)
{
	BaseGameEntity::SetupNetwork(net);
	itemDataId.onChange.Add(this, &ItemDropEntity::OnItemDataIdChange);
}

void ItemDropEntity::OnItemDataIdChange()
{
	if (dropModel)
		dropModel->Destroy();
	const BaseItem *item = Item();
	if (!item || !IsClient())
		return;
	SceneObject *prefab = item->dropModel ? item->dropModel : defaultModel;
	if (!prefab)
		return;

	SceneObject &copy = Instantiate(*prefab, {.parent = &CacheModelContainer()});
	copy.SetLayer(CurrentGameInstance()->itemDropLayer, true);
	copy.SetActive(true);
	GenericUtils::RemoveComponentsInChildren<Collider>(&copy, true);
	copy.SetLocalPosition(Zero);
	dropModel = &copy;
}

}
