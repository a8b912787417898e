#pragma once

#include <vector>

#include "core/contracts/EntityTemplates.h"
#include "core/maps/WarpPortalDatabase.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;

// A trigger zone, 3D or 2D, that warps players: as soon as they enter it, or when they request it from inside.
class WarpPortalEntity : public BaseGameEntity, public IWarpPortalEntity, public TriggerListener
{
public:
	static void Describe(ClassInfo<WarpPortalEntity> &c);

	// Template values.
	std::vector<Ref<SceneObject>> warpSignals; // active while the local player can request the warp
	bool warpImmediatelyWhenEnter = false;

	// Server: the destination. The world spawn sets it from the portal database.
	WarpPortalType type = WarpPortalType::Default;
	BaseMapInfo *mapInfo = nullptr; // null: the current map
	Vector3 position = Zero;

	void EnterWarp(BasePlayerCharacterEntity &player); // server
	// The map that it leads to, also on clients, which look it up in the portal database. Null: the current one.
	const BaseMapInfo *Destination() const;

	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;
	LayerMask TriggerLayers() const override;

protected:
	void EntityAwake() override;

private:
	BasePlayerCharacterEntity *PlayerOf(const TriggerEvent &event) const;
	void ShowSignals(bool isShown);
};

}
