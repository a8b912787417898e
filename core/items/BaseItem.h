#pragma once

#include "core/game/BaseGameData.h"
#include "core/items/IItem.h"

namespace Talvaro
{

// An item definition. Characters hold CharacterItem records that reference it by data id.
class BaseItem : public BaseGameData, public virtual IItem
{
public:
	static void Describe(ClassInfo<BaseItem> &c);

	Ref<SceneObject> dropModel; // template of the model shown when dropped
	bool isFish = false;        // a fish tank spawns `spawnModel` for it
	Ref<IMonsterCharacterEntity> spawnModel;
	int sellPrice = 0; // gold that a shop pays for one
	float weight = 0.0f;
	std::int16_t maxStack = 1;
	int maxHp = 0;
	ItemRefine *itemRefine = nullptr;
	float lockDuration = 0.0f; // seconds that a new item stays locked
	int dismantleReturnGold = 0;
	std::vector<ItemAmount> dismantleReturnItems;
	Ref<IBuildingEntity> buildingEntity; // of a legacy building item

	int DataId() const override { return BaseGameData::DataId(); }
	std::string Title() const override; // in its rarity's color
	Ref<SceneObject> DropModel() const override { return dropModel; }
	int SellPrice() const override { return sellPrice; }
	float Weight() const override { return weight; }
	std::int16_t MaxStack() const override { return maxStack; }
	ItemRefine *GetItemRefine() const override { return itemRefine; }
	int MaxLevel() const override;
	float LockDuration() const override { return lockDuration; }
	int DismantleReturnGold() const override { return dismantleReturnGold; }
	const std::vector<ItemAmount> &DismantleReturnItems() const override { return dismantleReturnItems; }
	virtual std::string RarityTitle() const;
	virtual std::string TypeTitle() const = 0;

	// Equipment, pets and mounts never stack.
	bool Validate() override;

protected:
	static std::string GetTypeText(UIItemTypeKeys key);
};

}
