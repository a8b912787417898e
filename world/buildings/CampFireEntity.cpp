#include "world/buildings/CampFireEntity.h"

#include <algorithm>

#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/storage/StorageService.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"

namespace Talvaro
{

namespace
{

constexpr const char *CropHolderName = "MapManager";
constexpr float longestBurnStep = 1.0f;    // seconds
constexpr float shortestBurnStep = 0.001f; // above 0, so that the routine always suspends
}

void ConvertItem::Describe(ClassInfo<ConvertItem> &c)
{
	c.Fields<&ConvertItem::item, &ConvertItem::isFuel, &ConvertItem::convertInterval, &ConvertItem::convertedItem,
			 &ConvertItem::harvestableEntity>();
}

void CampFireEntity::Describe(ClassInfo<CampFireEntity> &c)
{
	c.Base<StorageEntity>();
	c.Fields<&CampFireEntity::convertItems, &CampFireEntity::onInitialTurnOn, &CampFireEntity::onInitialTurnOff,
			 &CampFireEntity::onTurnOn, &CampFireEntity::onTurnOff>();
}

void CampFireEntity::RegisterCrops(NetworkGameManager &manager)
{
	if (const SceneObject *holder = manager.App().scenes.Find(CropHolderName, true))
		for (SceneObject *crop : holder->Children())
			manager.RegisterTemplate(*crop);
}

void CampFireEntity::PrepareRelatesData()
{
	StorageEntity::PrepareRelatesData();
	for (const ConvertItem &rule : convertItems)
		GameInstance::AddItems(std::vector{rule.item.item, rule.convertedItem.item});
}

const std::string &CampFireEntity::ExtraData() const
{
	extraData = (isTurnOn ? "255:" : "0:") + NumberToString(turnOnElapsed.Value());
	return extraData;
}

void CampFireEntity::SetExtraData(std::string value)
{
	const std::vector<std::string> parts = Split(value, ':');
	if (parts.size() != 2)
		return;
	if (int flag = 0; ParseNumber(parts[0], flag) && flag >= 0 && flag <= 255)
		isTurnOn = flag != 0;
	if (float elapsed = 0.0f; ParseNumber(parts[1], elapsed))
		turnOnElapsed = elapsed;
	OnItemsChanged();
}

bool CampFireEntity::HasFuel(const ItemList &items) const
{
	return std::ranges::none_of(convertItems, [](const ConvertItem &rule) { return rule.isFuel && rule.item.item; }) ||
		   std::any_of(items.begin(), items.end(),
					   [this](const Shared<CharacterItem> &item) { return RuleFor(item.get(), true); });
}

// --- Server

bool CampFireEntity::CanTurnOn() const
{
	return !IsDead() && !(isFarm && shownEntity && !FarmData().empty()) && HasFuel(StoredItems());
}

void CampFireEntity::TurnOn()
{
	if (!ServerSession() || !burning.IsDone() || !CanTurnOn())
		return;
	isTurnOn = true;
	// A positive time is what marks a saved fire as burning.
	SetProcessingTime(std::max(shortestBurnStep, ProcessingTime()));
	turnOnElapsed = ProcessingTime();
	advancedAt = App().clock.UnscaledTime();
	CountStacks();
	burning = Burn();
}

void CampFireEntity::TurnOff()
{
	GoOut();
	SetProcessingTime(0.0f);
}

void CampFireEntity::OnCropHarvested()
{
	SetFarmData({});
	shownEntity = nullptr;
	hasCrop = false;
}

void CampFireEntity::EntityStart()
{
	StorageEntity::EntityStart();
	if (!isTurnOn && !IsBuildMode())
		onInitialTurnOff();
}

void CampFireEntity::SetupNetElements(NetworkSetup &net)
{
	StorageEntity::SetupNetElements(net);
	net.Field(isTurnOn, {.channel = Channel::Reliable});
	net.Field(turnOnElapsed, {.channel = Channel::Sequenced});
	net.Field(hasCrop, {.channel = Channel::Reliable});
	RaiseOnSwitch(isTurnOn, onInitialTurnOn, onTurnOn, onTurnOff);
}

void CampFireEntity::OnDestroyed()
{
	TurnOff();
	StorageEntity::OnDestroyed();
}

void CampFireEntity::Refresh()
{
	StorageEntity::Refresh();
	if (!FarmData().empty() && !shownEntity)
		if (const SceneObject *crop = FindCrop(FarmData()))
			Plant(*crop);

	if (!CanTurnOn())
		GoOut();
	else if (!burning.IsDone())
	{
		// The next conversion may now be due earlier than the routine wakes.
		burning.Stop();
		AdvanceTimers();
		ConvertDueItems();
		if (isTurnOn)
			burning = Burn();
	}
	else if (isTurnOn || ProcessingTime() > 0.0f)
		TurnOn();
}

// The rule that this stack is long enough for, or null.
const ConvertItem *CampFireEntity::RuleFor(const CharacterItem *item, bool isFuelOnly) const
{
	if (IsEmptySlot(item))
		return nullptr;
	for (auto rule = convertItems.rbegin(); rule != convertItems.rend(); ++rule)
		if (rule->item.item && rule->item.item->DataId() == item->dataId && (rule->isFuel || !isFuelOnly))
			return item->amount >= rule->item.amount ? &*rule : nullptr;
	return nullptr;
}

Routine CampFireEntity::Burn()
{
	while (true)
	{
		float wait = longestBurnStep;
		for (const Timer &timer : timers)
			wait = std::min(wait, timer.remaining / static_cast<float>(timer.stacks));
		co_await RealSeconds{std::max(wait, shortestBurnStep)};
		AdvanceTimers();
		if (std::ranges::any_of(timers, [](const Timer &timer) { return timer.remaining <= 0.0f; }))
			ConvertDueItems();
	}
}

void CampFireEntity::ConvertDueItems()
{
	if (!CanTurnOn()) // the fuel was taken out in this frame
		return GoOut();
	CountStacks();
	// By index: a planted crop puts the fire out, which clears the timers.
	for (std::size_t i = 0; i < timers.size(); ++i)
		if (timers[i].remaining <= 0.0f)
		{
			timers[i].remaining = timers[i].rule->convertInterval;
			Convert(*timers[i].rule);
		}
}

void CampFireEntity::AdvanceTimers()
{
	const double now = App().clock.UnscaledTime();
	const auto elapsed = static_cast<float>(now - std::exchange(advancedAt, now));
	SetProcessingTime(ProcessingTime() + elapsed);
	turnOnElapsed = ProcessingTime();
	for (Timer &timer : timers)
		timer.remaining -= elapsed * static_cast<float>(timer.stacks);
}

// Leaves one timer for each input of which a stack is long enough, in the order of the slots.
void CampFireEntity::CountStacks()
{
	const std::vector<Timer> before = std::exchange(timers, {});
	for (const Shared<CharacterItem> &item : StoredItems())
	{
		const ConvertItem *rule = RuleFor(item.get(), false);
		if (!rule)
			continue;
		if (const auto counted = std::ranges::find(timers, rule, &Timer::rule); counted != timers.end())
			++counted->stacks;
		else if (const auto running = std::ranges::find(before, rule, &Timer::rule); running != before.end())
			timers.push_back({rule, running->remaining, 1});
		else
			timers.push_back({rule, rule->convertInterval, 1});
	}
}

void CampFireEntity::GoOut()
{
	burning.Stop();
	timers.clear();
	isTurnOn = false;
	turnOnElapsed = 0.0f;
}

void CampFireEntity::Convert(const ConvertItem &rule)
{
	const SceneObject *crop = rule.harvestableEntity ? FindCrop(rule.harvestableEntity->Self().Name()) : nullptr;
	BaseGameNetworkManager *session = ServerSession();
	if (!session || (rule.harvestableEntity && !crop))
		return;

	StorageService &storages = session->Storages();
	bool isPaid = rule.item.amount < 1;
	if (!isPaid)
		storages.DecreaseStorageItems(StorageService::IdOf(*this), rule.item.item->DataId(), rule.item.amount,
									  [&](bool isTaken, const DecreasedItems &) { isPaid = isTaken; });
	if (!isPaid)
		return;
	if (rule.convertedItem.item && rule.convertedItem.amount > 0)
	{
		const auto output = CharacterItem::Create(*rule.convertedItem.item, 1, rule.convertedItem.amount);
		const auto dropIfRefused = [&](bool isStored)
		{
			if (!isStored)
				ItemDropEntity::DropItem(*this, output, {});
		};
		storages.IncreaseStorageItems(StorageService::IdOf(*this), output, dropIfRefused, 0);
	}
	if (crop)
		Plant(*crop);
}

SceneObject *CampFireEntity::FindCrop(const std::string &name)
{
	const SceneObject *holder = App().scenes.Find(CropHolderName, true);
	SceneObject *crop = holder ? holder->Child(name) : nullptr;
	if (crop && crop->Get<HarvestableEntity>())
		return crop;
	if (!std::exchange(hasReportedMissingCrop, true))
		LogWarning("[CampFireEntity] \"{}\" has no crop \"{}\" in this scene: nothing grows on \"{}\"", CropHolderName,
				   name, Self().Name());
	return nullptr;
}

void CampFireEntity::Plant(const SceneObject &crop)
{
	SceneObject &planted = Instantiate(crop, Position(), Rotation());
	auto &harvestable = *planted.Get<HarvestableEntity>();
	harvestable.ownerBuildingID = Id();
	planted.SetActive(true);
	Manager()->Spawn(planted);
	shownEntity = &harvestable;
	SetFarmData(crop.Name());
	hasCrop = true;
	TurnOff();
}

}
