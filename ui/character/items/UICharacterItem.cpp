#include "ui/character/items/UICharacterItem.h"

#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/core/scene/Application.h"
#include "ui/character/items/UIItemRank.h"
#include "ui/framework/widgets/UIClick.h"
#include "ui/framework/widgets/UIDragHandler.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

void UICharacterItem::Describe(ClassInfo<UICharacterItem> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterItem::formatKeyTitle, &UICharacterItem::formatKeyDescription,
			 &UICharacterItem::formatKeyRarityTitle, &UICharacterItem::formatKeyLevel,
			 &UICharacterItem::formatKeyRefineLevel, &UICharacterItem::formatKeyTitleWithRefineLevel,
			 &UICharacterItem::formatKeySellPrice, &UICharacterItem::formatKeyStack,
			 &UICharacterItem::formatKeyDurability, &UICharacterItem::formatKeyWeight, &UICharacterItem::formatKeyExp,
			 &UICharacterItem::formatKeyLockRemainsDuration, &UICharacterItem::formatKeyBuilding,
			 &UICharacterItem::formatKeyPet, &UICharacterItem::formatKeyMount, &UICharacterItem::formatKeySkill,
			 &UICharacterItem::formatKeyItemType, &UICharacterItem::uiTextTitle, &UICharacterItem::uiTextDescription,
			 &UICharacterItem::uiTextRarity, &UICharacterItem::uiTextLevel, &UICharacterItem::uiTextItemType,
			 &UICharacterItem::uiTextSellPrice, &UICharacterItem::uiTextStack, &UICharacterItem::uiTextSlot,
			 &UICharacterItem::uiTextDurability, &UICharacterItem::uiTextWeight, &UICharacterItem::uiTextExp,
			 &UICharacterItem::uiTextLockRemainsDuration, &UICharacterItem::uiTextBuilding, &UICharacterItem::uiTextPet,
			 &UICharacterItem::uiTextMount, &UICharacterItem::uiTextSkill, &UICharacterItem::imageIcon,
			 &UICharacterItem::uiRank, &UICharacterItem::tooltip, &UICharacterItem::objectEmpty,
			 &UICharacterItem::objectLocked, &UICharacterItem::uiGageDurability>();
	DescribeViews(c);
	c.Fields<&UICharacterItem::clones, &UICharacterItem::uiNextLevelItem, &UICharacterItem::showAmountWhenMaxIsOne,
			 &UICharacterItem::showLevelAsDefault, &UICharacterItem::dontAppendRefineLevelToTitle,
			 &UICharacterItem::hideDefaultAmounts, &UICharacterItem::onSetLevelZeroData,
			 &UICharacterItem::onSetNonLevelZeroData, &UICharacterItem::onSetEquippedData,
			 &UICharacterItem::onSetUnEquippedData, &UICharacterItem::onSetUnEquippableData,
			 &UICharacterItem::onSetUsableData, &UICharacterItem::onSetStorageItemData,
			 &UICharacterItem::onNpcSellItemDialogAppear, &UICharacterItem::onNpcSellItemDialogDisappear,
			 &UICharacterItem::onRefineItemDialogAppear, &UICharacterItem::onRefineItemDialogDisappear,
			 &UICharacterItem::onDismantleItemDialogAppear, &UICharacterItem::onDismantleItemDialogDisappear,
			 &UICharacterItem::onEnhanceSocketItemDialogAppear, &UICharacterItem::onEnhanceSocketItemDialogDisappear,
			 &UICharacterItem::onStorageDialogAppear, &UICharacterItem::onStorageDialogDisappear,
			 &UICharacterItem::onEnterDealingState, &UICharacterItem::onExitDealingState>();
	using Action = void (UICharacterItem::*)();
	c.Methods<&UICharacterItem::OnClickEquip, &UICharacterItem::OnClickUnEquip, &UICharacterItem::OnClickUse,
			  &UICharacterItem::OnClickDrop, &UICharacterItem::OnClickSell, &UICharacterItem::OnClickSetDealingItem>();
	c.Method("OnClickMoveToStorage", static_cast<Action>(&UICharacterItem::OnClickMoveToStorage));
	c.Method("OnClickMoveFromStorage", static_cast<Action>(&UICharacterItem::OnClickMoveFromStorage));
	c.Methods<&UICharacterItem::OnClickSetRefineItem, &UICharacterItem::OnClickSetDismantleItem,
			  &UICharacterItem::OnClickSetEnhanceSocketItem, &UICharacterItem::OnClickLootItem,
			  &UICharacterItem::UseItem>();
}

void UICharacterItem::ShowGoods(const BaseItem *item, int amount, std::int16_t level)
{
	// Not CharacterItem::Create, which would draw an id and start the item's lock.
	auto goods = std::make_shared<CharacterItem>();
	goods->dataId = item ? item->DataId() : 0;
	goods->level = level;
	goods->amount = static_cast<std::int16_t>(std::clamp<int>(amount, 1, std::numeric_limits<std::int16_t>::max()));
	goods->durability = goods->GetMaxDurability();
	Setup({std::move(goods), level, InventoryType::NonEquipItems}, nullptr, -1);
}

void UICharacterItem::SetupIfChanged(const Shared<CharacterItem> &item, InventoryType inventoryType,
									 const CharacterRef &owner, int index)
{
	// Requirements and set effects also depend on the character.
	const bool showsOnlyRecord =
		!uiRequirement.Identity() && !uiEquipmentSet.Identity() && clones.empty() && !uiNextLevelItem;
	if (showsOnlyRecord && item && item == GetCharacterItem() && index == IndexOfData() &&
		inventoryType == GetInventoryType() && owner.Get() == Character().Get() && item->level == Level() &&
		*item == shownValues)
		return;
	Setup({item, item ? item->level : std::int16_t{1}, inventoryType}, owner, index);
}

void UICharacterItem::Mirror(const UICharacterItem &other)
{
	SetLootSource(other.handle.lootSource);
	UIDataForCharacter::Mirror(other);
}

void UICharacterItem::SetLootSource(ObjectId objectId)
{
	if (std::exchange(handle.lootSource, objectId) != objectId)
		UIDragHandler::CancelDrags(Self());
}

void UICharacterItem::SetupAsEquipSlot(std::string position, std::uint8_t slotIndex)
{
	equipPosition = std::move(position);
	equipSlotIndex = slotIndex;
	isSetupAsEquipSlot = true;
}

void UICharacterItem::UpdateData()
{
	shownValues = GetCharacterItem() ? *GetCharacterItem() : CharacterItem();
	const ItemHandle before =
		std::exchange(handle, {&shownValues, GetInventoryType(), IndexOfData(), handle.lootSource});
	if (!before.IsSameItem(handle))
	{
		// The player's hand and the countdown belong to the former item.
		UIDragHandler::CancelDrags(Self());
		if (auto *click = Get<UIClick>())
			click->ForgetLastClick();
		lockCountdown.Restart();
	}

	RaiseKindEvents();
	UpdateLabels();
	UpdateBonusViews();
	UpdateUseViews();
	UpdateCompanions();
	UpdateLockCountdown(0.0f);
	UpdateDialogStates(true);
}

void UICharacterItem::UpdateUI()
{
	if (IsOwningCharacter() && IsVisible())
		UpdateDialogStates(false);
	UpdateRequirement(); // the player may raise an attribute while reading
}

void UICharacterItem::OnUpdate()
{
	UISelectionEntryBase::OnUpdate();
	UpdateLockCountdown(App().clock.DeltaTime());
}

void UICharacterItem::OnEnable()
{
	lockCountdown.Restart(); // it stood still meanwhile
	UIDataForCharacter::OnEnable();
}

const CharacterItem &UICharacterItem::Record() const
{
	return NotEmptySlot(GetCharacterItem()) ? *GetCharacterItem() : *CharacterItem::Empty();
}

void UICharacterItem::RaiseKindEvents() const
{
	(Level() < 1 ? onSetLevelZeroData : onSetNonLevelZeroData)();
	if (GetInventoryType() == InventoryType::StorageItems)
		onSetStorageItemData();
	else if (GetEquipmentItem())
		(GetInventoryType() == InventoryType::NonEquipItems ? onSetUnEquippedData : onSetEquippedData)();
	else
	{
		onSetUnEquippableData();
		if (GetUsableItem())
			onSetUsableData();
	}
}

void UICharacterItem::UpdateLabels()
{
	const CharacterItem &record = Record();
	const BaseItem *item = GetItem();
	const IEquipmentItem *equipment = GetEquipmentItem();

	if (uiTextTitle || uiTextItemType || tooltip)
	{
		const std::string name = item ? item->Title() : LanguageManager::GetUnknowTitle();
		const std::string type = item ? item->TypeTitle() : name;
		const bool isRefined = !dontAppendRefineLevelToTitle && equipment && Level() > 1;
		const std::string title =
			isRefined ? Localize(formatKeyTitleWithRefineLevel, name, Level() - 1) : Localize(formatKeyTitle, name);
		uiTextTitle.SetText(title);
		uiTextItemType.Format(formatKeyItemType, type);
		if (tooltip)
			tooltip->text = item ? title + "\n" + type : std::string();
	}
	if (uiTextDescription)
		uiTextDescription.Format(formatKeyDescription,
								 item ? item->Description() : LanguageManager::GetUnknowDescription());
	if (uiTextRarity)
		uiTextRarity.Format(formatKeyRarityTitle, item ? item->RarityTitle() : LanguageManager::GetUnknowTitle());
	if (uiRank)
		uiRank->SetItem(item);

	const bool hasLevel = equipment || GetPetItem();
	if (equipment && !showLevelAsDefault)
		uiTextLevel.Format(formatKeyRefineLevel, Level() - 1);
	else if (hasLevel)
		uiTextLevel.Format(formatKeyLevel, Level());
	uiTextLevel.SetActive(hasLevel && (!hideDefaultAmounts || Level() > 1));

	if (imageIcon)
		imageIcon->SetPicture(item ? item->icon : nullptr);
	SetActive(imageIcon, item && item->icon);
	SetActive(objectEmpty, !item);

	uiTextSellPrice.Format(formatKeySellPrice, item ? item->sellPrice : 0);
	if (uiTextWeight)
		uiTextWeight.Format(formatKeyWeight, item ? FormatNumber(item->weight, 2) : "0");

	// Goods may come in a larger amount than fits a stack.
	const bool isStack = item && (item->maxStack > 1 || showAmountWhenMaxIsOne);
	uiTextStack.Format(formatKeyStack, record.amount, std::to_string(item ? item->maxStack : 0));
	uiTextStack.SetActive(hideDefaultAmounts ? record.amount > 1 : isStack);

	if (uiTextSlot)
	{
		const int maxSocket = equipment ? equipment->MaxSocket() : 0;
		const auto isRegistered = [](std::int32_t dataId) { return GameInstance::Items().Contains(dataId); };
		uiTextSlot.Format(formatKeyStack, std::ranges::count_if(record.sockets, isRegistered), maxSocket);
		uiTextSlot.SetActive(maxSocket > 0);
	}

	const float maxDurability = equipment ? equipment->MaxDurability() : 0.0f;
	if (uiTextDurability)
		uiTextDurability.Format(formatKeyDurability, FormatNumber(record.durability), FormatNumber(maxDurability));
	uiTextDurability.SetActive(maxDurability > 0.0f);
	uiGageDurability.Update(record.durability, maxDurability);
	// Clients get the id and the durability of their own items only.
	const bool showsGage = maxDurability > 0.0f && (!record.id.empty() || record.durability > 0.0f);
	uiGageDurability.textValue.SetActive(showsGage);
	SetActive(uiGageDurability.imageGage, showsGage);
}

void UICharacterItem::UpdateCompanions() const
{
	for (const Ref<UICharacterItem> &clone : clones)
		if (clone && clone != this)
			clone->SetData(Data());

	if (!uiNextLevelItem)
		return;
	const bool hasNextLevel = GetItem() && Level() < GetItem()->MaxLevel();
	if (hasNextLevel)
		uiNextLevelItem->Setup({GetCharacterItem(), static_cast<std::int16_t>(Level() + 1), GetInventoryType()},
							   Character(), IndexOfData());
	uiNextLevelItem->SetVisible(hasNextLevel);
}

void UICharacterItem::UpdateDialogStates(bool initData)
{
	const std::pair<const Event<> &, const Event<> &> events[] = {
		{onNpcSellItemDialogAppear, onNpcSellItemDialogDisappear},
		{onRefineItemDialogAppear, onRefineItemDialogDisappear},
		{onDismantleItemDialogAppear, onDismantleItemDialogDisappear},
		{onEnhanceSocketItemDialogAppear, onEnhanceSocketItemDialogDisappear},
		{onStorageDialogAppear, onStorageDialogDisappear},
		{onEnterDealingState, onExitDealingState},
	};
	// Slots have no listeners, and there are hundreds of them.
	if (std::ranges::all_of(events, [](const auto &pair) { return pair.first.IsEmpty() && pair.second.IsEmpty(); }))
		return;

	std::array<bool, 6> isOpen{};
	BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton();
	if (hud && IsOwningCharacter() && GetInventoryType() == InventoryType::NonEquipItems)
		isOpen = {
			hud->IsShopDialogVisible(),
			hud->IsRefineItemDialogVisible() && GetEquipmentItem(),
			hud->IsDismantleItemDialogVisible() &&
				GameInstance::Singleton()->dismantleFilter.Filter(GetCharacterItem()),
			hud->IsEnhanceSocketItemDialogVisible() && GetEquipmentItem(),
			hud->IsStorageDialogVisible(),
			hud->IsDealingDialogVisibleWithDealingState(),
		};
	for (std::size_t i = 0; i < isOpen.size(); ++i)
		if (std::exchange(isDialogAppeared[i], isOpen[i]) != isOpen[i] || initData)
			(isOpen[i] ? events[i].first : events[i].second)();
}

void UICharacterItem::UpdateLockCountdown(float deltaTime)
{
	lockCountdown.Advance(GetCharacterItem() ? GetCharacterItem()->lockRemainsDuration : 0.0f, deltaTime);
	lockCountdown.Show(uiTextLockRemainsDuration, formatKeyLockRemainsDuration);
	SetActive(objectLocked, lockCountdown.IsRunning());
}

}
