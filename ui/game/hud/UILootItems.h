#pragma once

#include "ui/character/items/UIItemList.h"

namespace Talvaro
{

class DamageableEntity;

// The loot bag of a corpse or a harvested object. It closes when the bag is empty or out of reach, when the
// player moves, and a moment after the bag has vanished. The key that opened it takes all.
class UILootItems : public UIBase
{
public:
	static void Describe(ClassInfo<UILootItems> &c);

	Ref<UICharacterItem> uiItemDialog; // shows the selected kind of item, at level 1
	Ref<UICharacterItem> uiCharacterItemPrefab;
	Ref<SceneObject> uiCharacterItemContainer;

	// Null: the player's target, if that is a monster.
	void UpdateData(DamageableEntity *entity);
	void UpdateLootItems();
	void OnClickLootAll();
	void OnClickLootSelected();

protected:
	void OnShowing() override;
	void OnUpdate() override;

private:
	bool HasBag() const; // false once the entity has vanished or stands again
	void OnSelectCharacterItem(UICharacterItem &entry);
	void OnDeselectCharacterItem();

	UIItemList items{*this, uiCharacterItemPrefab, uiCharacterItemContainer};
	Ref<DamageableEntity> damageableEntity;
	double bagTime = 0.0;     // unscaled; when the bag was last there
	double settledTime = 0.0; // unscaled; until then the player may still be coming to a halt
};

}
