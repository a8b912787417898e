#pragma once

#include "world/buildings/StorageEntity.h"

namespace Talvaro
{

class HarvestableEntity;

// One rule of a campfire: every `convertInterval` seconds it takes `item` and gives an item, a crop, both or nothing.
struct ConvertItem
{
	static void Describe(ClassInfo<ConvertItem> &c);

	ItemAmount item;
	bool isFuel = false; // a fire that has fuels burns only while one stack holds enough of one
	float convertInterval = 0.0f;
	ItemAmount convertedItem;
	// The crop to plant. The scene's object "MapManager" must have an inactive child of the template's name.
	Ref<HarvestableEntity> harvestableEntity;
};

// A storage building that converts its items while it burns: a campfire, or a farm plot, which plants a crop and goes
// out. A fire that has run out of fuel, or was saved burning, lights again as soon as it can.
//
// The server wakes it when a conversion is due, when its items change, and once a second to publish its time.
class CampFireEntity : public StorageEntity
{
public:
	static void Describe(ClassInfo<CampFireEntity> &c);

	// Makes the children of "MapManager" spawnable. Every peer calls it when a map has loaded.
	static void RegisterCrops(NetworkGameManager &manager);

	// Template values.
	std::vector<ConvertItem> convertItems;     // of several for one item the last counts
	Event<> onInitialTurnOn, onInitialTurnOff; // when it appears on a peer
	Event<> onTurnOn, onTurnOff;               // on later changes

	void PrepareRelatesData() override;
	bool IsTurnOn() const { return isTurnOn; }
	float TurnOnElapsed() const { return turnOnElapsed; } // seconds
	bool HasCrop() const { return hasCrop; }              // a farm plot can't be sown until it is reaped
	// Whether a stack of these items, which the building holds, is long enough to burn. True if it needs no fuel.
	bool HasFuel(const ItemList &items) const;

	// "255:12.5" for a fire that has burned 12.5 seconds, "0:0" for one that is out.
	const std::string &ExtraData() const override;
	void SetExtraData(std::string value) override;

	// --- Server.
	bool CanTurnOn() const;
	void TurnOn();
	void TurnOff();
	// Its crop has been reaped: the plot can be sown again.
	void OnCropHarvested();

protected:
	void EntityStart() override;
	void SetupNetElements(NetworkSetup &net) override;
	void OnDestroyed() override;
	void Refresh() override;
	bool DependsOnItems() const override { return true; }

private:
	// The countdown of one input item. It runs once for each stack that holds enough.
	struct Timer
	{
		const ConvertItem *rule;
		float remaining; // seconds
		int stacks;
	};

	const ConvertItem *RuleFor(const CharacterItem *item, bool isFuelOnly) const;
	Routine Burn();
	void AdvanceTimers();
	void ConvertDueItems();
	void CountStacks();
	void GoOut();
	void Convert(const ConvertItem &rule);
	SceneObject *FindCrop(const std::string &name);
	void Plant(const SceneObject &crop);

	// Server to all clients.
	SyncField<bool> isTurnOn;
	SyncField<float> turnOnElapsed;
	SyncField<bool> hasCrop;

	// Server only.
	Routine burning;
	std::vector<Timer> timers;
	double advancedAt = 0.0; // unscaled time up to which the timers have run
	bool hasReportedMissingCrop = false;
	mutable std::string extraData;
};

}
