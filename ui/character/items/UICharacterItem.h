#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "ui/character/items/ItemHandle.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UICountdown.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

class UIArmorAmount;
class UIArmorAmounts;
class UIAttributeAmounts;
class UIBuff;
class UICharacterStats;
class UIDamageElementAmount;
class UIDamageElementAmounts;
class UIEquipmentItemRequirement;
class UIEquipmentSet;
class UIEquipmentSockets;
class UIItemRank;
class UIResistanceAmounts;
class UISkillLevels;

struct UICharacterItemData
{
	Shared<CharacterItem> characterItem; // may be null or empty
	std::int16_t targetLevel = 0;        // the level at which it is shown
	InventoryType inventoryType = InventoryType::NonEquipItems;
};

// The view of one item record, in every window: a slot of the bag, a worn piece, loot, a shop's goods, a reward, or the
// details of any of them. Every widget is optional. The templates are in content/ui/items; UIItemList fills a list.
//
// The actions only send requests, and only for an entry of the local player with an index of 0 or more. They look the
// item up again by its id when they send, and send nothing if it is gone.
class UICharacterItem : public UIDataForCharacter<UICharacterItemData>
{
public:
	static void Describe(ClassInfo<UICharacterItem> &c);

	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyDescription = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyRarityTitle = UIFormatKeys::UI_FORMAT_ITEM_RARITY;
	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeyRefineLevel = UIFormatKeys::UI_FORMAT_ITEM_REFINE_LEVEL;
	UILocaleKeySetting formatKeyTitleWithRefineLevel = UIFormatKeys::UI_FORMAT_ITEM_TITLE_WITH_REFINE_LEVEL;
	UILocaleKeySetting formatKeySellPrice = UIFormatKeys::UI_FORMAT_SELL_PRICE;
	UILocaleKeySetting formatKeyStack = UIFormatKeys::UI_FORMAT_ITEM_STACK;
	UILocaleKeySetting formatKeyDurability = UIFormatKeys::UI_FORMAT_ITEM_DURABILITY;
	UILocaleKeySetting formatKeyWeight = UIFormatKeys::UI_FORMAT_WEIGHT;
	UILocaleKeySetting formatKeyExp = UIFormatKeys::UI_FORMAT_CURRENT_EXP;
	UILocaleKeySetting formatKeyLockRemainsDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyBuilding = UIFormatKeys::UI_FORMAT_ITEM_BUILDING;
	UILocaleKeySetting formatKeyPet = UIFormatKeys::UI_FORMAT_ITEM_PET;
	UILocaleKeySetting formatKeyMount = UIFormatKeys::UI_FORMAT_ITEM_MOUNT;
	UILocaleKeySetting formatKeySkill = UIFormatKeys::UI_FORMAT_ITEM_SKILL;
	UILocaleKeySetting formatKeyItemType = UIFormatKeys::UI_FORMAT_ITEM_TYPE;

	TextRef uiTextTitle, uiTextDescription, uiTextRarity, uiTextLevel, uiTextItemType, uiTextSellPrice, uiTextStack,
		uiTextSlot, uiTextDurability, uiTextWeight, uiTextExp, uiTextLockRemainsDuration, uiTextBuilding, uiTextPet,
		uiTextMount, uiTextSkill;
	Ref<Image> imageIcon;
	Ref<UIItemRank> uiRank;
	Ref<Tooltip> tooltip;          // gets the title and the type
	Ref<SceneObject> objectEmpty;  // active without an item
	Ref<SceneObject> objectLocked; // active during the lock countdown
	UIGageValue uiGageDurability;  // its parts are active for equipment that wears out

	// What the item needs and gives. Each is hidden while it has nothing to show.
	Ref<UIEquipmentItemRequirement> uiRequirement;
	Ref<UICharacterStats> uiIncreaseStats, uiIncreaseStatsRate;
	Ref<UIAttributeAmounts> uiIncreaseAttributes, uiIncreaseAttributesRate;
	Ref<UIResistanceAmounts> uiIncreaseResistances;
	Ref<UIArmorAmounts> uiIncreaseArmors;
	Ref<UIDamageElementAmounts> uiIncreaseDamages;
	Ref<UISkillLevels> uiIncreaseSkillLevels;
	Ref<UIEquipmentSet> uiEquipmentSet;
	Ref<UIEquipmentSockets> uiEquipmentSockets;
	Ref<UIArmorAmount> uiArmorAmount;
	Ref<UIDamageElementAmount> uiDamageAmount;
	Ref<UIBuff> uiSkillBuff, uiSkillDebuff;

	std::vector<Ref<UICharacterItem>> clones; // get the same data, but not the character and the index
	Ref<UICharacterItem> uiNextLevelItem;     // the same record one level higher; hidden at the maximum

	bool showAmountWhenMaxIsOne = false;
	bool showLevelAsDefault = false; // "Lv: 3" in place of "+2"
	bool dontAppendRefineLevelToTitle = false;
	bool hideDefaultAmounts = false; // for slots: no "1" for a single piece, no "+0"

	// Raised at every change of the data: a level event, then the item's kind.
	Event<> onSetLevelZeroData, onSetNonLevelZeroData;
	Event<> onSetEquippedData, onSetUnEquippedData, onSetUnEquippableData, onSetUsableData, onSetStorageItemData;
	// Whether a dialog that takes this item of the player's bag is open. One of each pair is raised at the end of every
	// change of the data, and at the periodic redraw after the answer has changed.
	Event<> onNpcSellItemDialogAppear, onNpcSellItemDialogDisappear;
	Event<> onRefineItemDialogAppear, onRefineItemDialogDisappear;
	Event<> onDismantleItemDialogAppear, onDismantleItemDialogDisappear;
	Event<> onEnhanceSocketItemDialogAppear, onEnhanceSocketItemDialogDisappear;
	Event<> onStorageDialogAppear, onStorageDialogDisappear;
	Event<> onEnterDealingState, onExitDealingState;

	// --- Data.
	const Shared<CharacterItem> &GetCharacterItem() const { return Data().characterItem; }
	std::int16_t Level() const { return Data().targetLevel; }
	InventoryType GetInventoryType() const { return Data().inventoryType; }
	const ItemHandle &Handle() const { return handle; } // of the item as it was when the data was set
	// Null for an empty slot, and for an item of another kind.
	BaseItem *GetItem() const { return Record().GetItem(); }
	IUsableItem *GetUsableItem() const { return Record().GetUsableItem(); }
	IEquipmentItem *GetEquipmentItem() const { return Record().GetEquipmentItem(); }
	IArmorItem *GetArmorItem() const { return Record().GetArmorItem(); }
	IShieldItem *GetShieldItem() const { return Record().GetShieldItem(); }
	IDefendEquipmentItem *GetDefendItem() const { return Record().GetDefendItem(); }
	IWeaponItem *GetWeaponItem() const { return Record().GetWeaponItem(); }
	IPotionItem *GetPotionItem() const { return Record().GetPotionItem(); }
	IAmmoItem *GetAmmoItem() const { return Record().GetAmmoItem(); }
	IBuildingItem *GetBuildingItem() const { return Record().GetBuildingItem(); }
	IPetItem *GetPetItem() const { return Record().GetPetItem(); }
	ISocketEnhancerItem *GetSocketEnhancerItem() const { return Record().GetSocketEnhancerItem(); }
	IMountItem *GetMountItem() const { return Record().GetMountItem(); }
	ISkillItem *GetSkillItem() const { return Record().GetSkillItem(); }

	// Shows goods that nobody owns yet: a shop's, a reward, the result of a recipe. Null shows an empty slot.
	void ShowGoods(const BaseItem *item, int amount = 1, std::int16_t level = 1);
	// Like Setup with the record's own level, but does nothing if the entry shows all this already.
	void SetupIfChanged(const Shared<CharacterItem> &item, InventoryType inventoryType, const CharacterRef &owner,
						int index);
	void Mirror(const UICharacterItem &other);
	void SetLootSource(ObjectId objectId); // the entity whose loot bag holds the item

	// For a hand, the position is its marker and the index the weapon set.
	void SetupAsEquipSlot(std::string position, std::uint8_t slotIndex);
	bool IsSetupAsEquipSlot() const { return isSetupAsEquipSlot; }
	const std::string &EquipPosition() const { return equipPosition; }
	std::uint8_t EquipSlotIndex() const { return equipSlotIndex; }

	// --- Actions. Those that move a stack of more than one ask for the amount first.
	void OnClickEquip();
	void OnClickUnEquip();
	void OnClickUse(); // like a hotkey, with aiming
	void OnClickDrop();
	void OnClickSell();
	void OnClickSetDealingItem();
	// A target of -1 leaves the slot to the server.
	void OnClickMoveToStorage() { OnClickMoveToStorage(-1); }
	void OnClickMoveToStorage(int storageIndex);
	void OnClickMoveFromStorage() { OnClickMoveFromStorage(-1); }
	void OnClickMoveFromStorage(int nonEquipIndex);
	void OnClickSetRefineItem();
	void OnClickSetDismantleItem();
	void OnClickSetEnhanceSocketItem();
	void OnClickLootItem();
	void UseItem(); // for a double click: puts on, takes off or uses at once

	// Armor counts as equipped if any worn piece has this data id, a weapon only if this entry's own record is in a
	// hand. Otherwise `location` has the record's index in the inventory, or -1.
	bool IsEquipped(ICharacterData &owner, std::int32_t dataId, ItemLocation &location) const;

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnUpdate() override;
	void OnEnable() override;

private:
	using AmountRequest = std::function<void(BasePlayerCharacterEntity &, std::int16_t index, std::int16_t amount)>;

	static void DescribeViews(ClassInfo<UICharacterItem> &c);
	const CharacterItem &Record() const; // the empty record for any empty slot
	void RaiseKindEvents() const;
	void UpdateLabels();
	void UpdateRequirement() const;
	void UpdateBonusViews() const;
	void UpdateUseViews() const;
	void UpdateCompanions() const;
	void UpdateDialogStates(bool initData);
	void UpdateLockCountdown(float deltaTime);

	std::optional<ItemLocation> FindOwnItem() const;
	void DeselectInManager() const;
	void AskForAmount(InventoryType source, UITextKeys title, UITextKeys description, AmountRequest request);
	std::optional<ItemLocation> FindEquipmentToImprove(GameMessage refusal) const;

	ItemHandle handle;
	CharacterItem shownValues; // a host changes records in place

	std::string equipPosition;
	std::uint8_t equipSlotIndex = 0;
	bool isSetupAsEquipSlot = false;

	std::array<bool, 6> isDialogAppeared{}; // in the order of the events
	UICountdown lockCountdown;
};

class UICharacterItemSelectionManager : public UISelectionManagerOf<UICharacterItem>
{
};

// Shows a game message to the local player, as if the server had sent it.
void ShowLocalGameMessage(GameMessage message);

}
