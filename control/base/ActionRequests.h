#pragma once

#include "control/base/PlayerIntent.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
struct VehicleSeat;

// In the inventory, or -1.
int IndexOfItem(BasePlayerCharacterEntity &character, const std::string &id);

// The local player's attacks, skill uses and reloads. After an attack, a skill use or the automatic reload of an empty
// weapon goes out, no attack or skill use does until the server has started the action, which takes a round trip, or
// for a second. It also tells the player what the server refuses without a word.
class ActionRequests
{
public:
	void Setup(BasePlayerCharacterEntity &value);
	void OnActionStarted() { awaitActionUntil = 0.0; }
	bool IsAwaitingAction() const;
	// An attack, skill or reload goes on, or is about to.
	bool IsActing() const;

	// Both return whether a request went out.
	bool Attack(bool isLeftHand, const BaseGameEntity *selected);
	bool UseSkill(const UsingSkillData &use, bool isLeftHand);
	// The skill of the fishing rod in hand, or null. A rod is no weapon: Attack casts it.
	BaseSkill *FishingSkill() const;

	void ReloadAmmo();    // the first hand whose magazine is not full
	bool ReloadIfEmpty(); // if there is ammunition, and at most twice a second. Returns whether a request went out

	// These return whether there was something to tell: the seat forbids the action, a safe area protects everybody
	// from it, or the weapon in hand harvests nothing there.
	bool WarnOfSeat(bool VehicleSeat::*permission) const;
	bool WarnOfSafeArea() const;
	bool WarnOfTool(bool isLeftHand, const BaseGameEntity *selected) const;

private:
	void Reload(bool isLeftHand);
	void AwaitAction();
	bool AimCast(std::optional<Vector3> &aim) const;       // turns to the water, or tells that there is none
	bool CanHarvest(const BaseGameEntity *selected) const; // it, or else what is near

	Ref<BasePlayerCharacterEntity> character;
	// Unscaled times.
	double awaitActionUntil = 0.0, nextAutoReloadTime = 0.0;
};

}
