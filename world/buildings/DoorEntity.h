#pragma once

#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

// A building that players open and close. It starts closed; the template's events make its look follow the state.
class DoorEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<DoorEntity> &c);

	bool lockable = false;
	Event<> onInitialOpen, onInitialClose; // when it appears on a peer
	Event<> onOpen, onClose;               // on later changes

	bool Activatable() const override { return true; }
	bool Lockable() const override { return lockable; }
	bool IsUsedAt(const SceneObject &part) const override { return true; }
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override; // opens or closes it
	bool IsOpen() const { return isOpen; }
	void SetIsOpen(bool value); // server

protected:
	void EntityStart() override;
	void SetupNetElements(NetworkSetup &net) override;
	const char *UseAction() const override { return isOpen ? "UI_HUD_CLOSE" : "UI_BUILDING_OPEN"; }

private:
	void OnSwitched();
	bool IsInFront(const BasePlayerCharacterEntity &player) const;

	SyncField<bool> isOpen;
	// When this peer last saw it open or close.
	double switchTime = 0.0;       // unscaled
	bool wasPlayerInFront = false; // the local one
};

}
