#pragma once

#include "core/items/BaseItem.h"
#include "engine/core/content/ILoadListener.h"

namespace Talvaro
{

// Places a building. UseItem does nothing: construction is a separate request.
class BuildingItem : public BaseItem,
					 public IBuildingItem,
					 public IUsableItem,
					 public ICustomAimController,
					 public ILoadListener
{
public:
	static void Describe(ClassInfo<BuildingItem> &c);

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_BUILDING); }
	ItemType GetItemType() const override { return ItemType::Building; }
	Ref<IBuildingEntity> BuildingEntity() const override { return buildingEntity; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override {}

	bool HasCustomAimControls() const override;
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	void FinishAimControls(bool isCancel) override;

	void PrepareRelatesData() override;
	// Saves know a building by its data id alone.
	void OnLoaded(const Json &json, Loader &loader) override;
};

}
