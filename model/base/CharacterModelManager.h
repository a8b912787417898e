#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterModel;
class EquipWeapons;
class VehicleType;

// The models that show a character in the seats of one vehicle type.
struct VehicleCharacterModel
{
	VehicleType *vehicleType = nullptr;
	std::vector<Ref<BaseCharacterModel>> modelsForEachSeats; // a missing or empty entry means the main model
	static void Describe(ClassInfo<VehicleCharacterModel> &c);
};

// Selects which model shows a character, the main model or a seat model, and combines the requests to hide it with the
// first-person view. It also works without an entity, as in a preview.
class CharacterModelManager : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<CharacterModelManager> &c);

	// Who asks to hide the character.
	static constexpr std::uint8_t HideSetterEntity = 0, HideSetterController = 1;

	Ref<BaseCharacterModel> mainModel;      // default: the first model on or below this object
	Ref<BaseCharacterModel> fpsModelPrefab; // template; default: that of the main model's ModelVariants
	Vector3 fpsModelOffsets = Zero;
	std::vector<VehicleCharacterModel> vehicleModels; // later entries win, also over the main model's ModelVariants

	// Logs an error and returns false if there is no model.
	bool SetupMainModel();
	BaseCharacterModel *MainModel() const;
	// Never null: a character without a model gets one that shows nothing and has empty timings.
	BaseCharacterModel *ActiveModel();
	// Null until InstantiateFpsModel.
	BaseCharacterModel *FpsModel() const;
	// Whether this is the active or the first-person model.
	bool IsInControl(const BaseCharacterModel &model) const;

	// Nobody sees the characters of a server without a window. So those of a kind share one model, for the clip timings
	// and muzzles that combat reads, and nothing is shown on it.
	bool IsModelShared() const { return isModelShared; }
	// Gives the shared model this character's place and weapons.
	BaseCharacterModel &PoseSharedModel(const EquipWeapons &weapons) const;

	void SwitchModel(BaseCharacterModel *nextModel);
	// Call every frame of a ride and once after it, with null. Returns whether the seat has changed.
	bool UpdatePassengingVehicle(const VehicleType *vehicleType, std::uint8_t seatIndex);

	// Hiding wins over the first-person view. The first-person model is active exactly while that view is on.
	bool IsHide() const { return hideStates.any(); }
	void SetIsHide(std::uint8_t setter, bool isHide);
	bool IsFps() const { return isFps; }
	void SetIsFps(bool value);
	void UpdateVisibleState();

	// Creates the first-person model under the camera, with the current equipment. Null without a template.
	BaseCharacterModel *InstantiateFpsModel(SceneObject &container);

	void EntityAwake() override;

private:
	bool CanShareModel() const;
	void ShareModel();
	BaseCharacterModel *FindSeatModel(const VehicleType *vehicleType, std::uint8_t seatIndex) const;

	Ref<BaseCharacterModel> activeModel, fpsModel;
	const VehicleType *dirtyVehicleType = nullptr;
	std::uint8_t dirtySeatIndex = 0;
	bool isFps = false, isModelShared = false;
	std::bitset<256> hideStates; // by setter
};

// Beside a main model: the seat and first-person models that belong to it. Lets a model template bring them along, so
// that entity templates need not list them.
class ModelVariants : public Component
{
public:
	static void Describe(ClassInfo<ModelVariants> &c);

	Ref<BaseCharacterModel> fpsModelPrefab; // template
	std::vector<VehicleCharacterModel> vehicleModels;
};

}
