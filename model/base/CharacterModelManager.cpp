#include "model/base/CharacterModelManager.h"

#include <map>

#include "core/actors/VehicleType.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/physics/collision/Collider.h"
#include "entity/character/BaseCharacterEntity.h"
#include "model/animation/AnimatorCharacterModel.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

namespace
{

struct SharedModels
{
	std::map<const SceneObject *, Ref<BaseCharacterModel>> byTemplate;
};

}

void VehicleCharacterModel::Describe(ClassInfo<VehicleCharacterModel> &c)
{
	c.Fields<&VehicleCharacterModel::vehicleType, &VehicleCharacterModel::modelsForEachSeats>();
}

void CharacterModelManager::Describe(ClassInfo<CharacterModelManager> &c)
{
	c.Base<Component>();
	c.Fields<&CharacterModelManager::mainModel, &CharacterModelManager::fpsModelPrefab,
			 &CharacterModelManager::fpsModelOffsets, &CharacterModelManager::vehicleModels>();
}

void CharacterModelManager::EntityAwake()
{
	if (SetupMainModel() && CanShareModel())
		ShareModel();
}

bool CharacterModelManager::SetupMainModel()
{
	mainModel = MainModel();
	if (!mainModel)
		LogError("[{}] Can't find main model", DisplayName());
	return mainModel != nullptr;
}

BaseCharacterModel *CharacterModelManager::MainModel() const
{
	return mainModel ? mainModel.Get() : GetInChildren<BaseCharacterModel>(true);
}

BaseCharacterModel *CharacterModelManager::ActiveModel()
{
	if (activeModel)
		return activeModel;
	BaseCharacterModel *model = MainModel(); // also while the entity is being destroyed, when references read as null
	if (!model)
		model = &Self().Add<AnimatorCharacterModel>();
	mainModel = model;
	if (!model->IsDestroyed())
		SwitchModel(model);
	return model;
}

BaseCharacterModel *CharacterModelManager::FpsModel() const
{
	return fpsModel;
}

bool CharacterModelManager::IsInControl(const BaseCharacterModel &model) const
{
	return &model == (activeModel ? activeModel.Get() : MainModel()) || &model == fpsModel.Get();
}

bool CharacterModelManager::CanShareModel() const
{
	const auto *session = BaseGameNetworkManager::Singleton();
	if (App().settings.hasGraphics || !session || !session->IsServer() || session->IsClient() || !Self().Template())
		return false;
	const auto *character = Get<BaseCharacterEntity>();
	const SceneObject &model = mainModel->Self();
	const auto isInModel = [&](const SceneObject &socket) { return &socket == &model || socket.IsDescendantOf(model); };
	return character && model.IsDescendantOf(Self()) && !model.GetInChildren<Collider>(true) &&
		   !isInModel(character->MeleeDamageTransform()) && !isInModel(character->MissileDamageTransform()) &&
		   !isInModel(character->OpponentAimTransform());
}

// The first of a kind leaves its model to all.
void CharacterModelManager::ShareModel()
{
	SceneObject &own = mainModel->Self();
	Ref<BaseCharacterModel> &shared = App().Get<SharedModels>().byTemplate[Self().Template()];
	if (!shared)
	{
		shared = mainModel;
		shared->weaponEffects.clear();
		shared->particles.clear();
		SceneObject &place = SceneObject::Make(App(), "SharedModel");
		App().scenes.MakePersistent(place);
		own.SetParent(&place, false);
	}
	else
		own.DestroyNow();
	mainModel = activeModel = shared;
	isModelShared = true;
}

BaseCharacterModel &CharacterModelManager::PoseSharedModel(const EquipWeapons &weapons) const
{
	mainModel->Self().Parent()->SetPositionAndRotation(Position(), Rotation());
	mainModel->SetEquipWeapons(weapons);
	return *mainModel;
}

void CharacterModelManager::SwitchModel(BaseCharacterModel *nextModel)
{
	BaseCharacterModel *previous = activeModel;
	if (!nextModel || previous == nextModel)
		return;
	if (isModelShared)
	{
		activeModel = nextModel;
		return;
	}
	if (previous) // its routines must not end the next model's actions on a shared animator
	{
		previous->StopActionAnimation();
		previous->StopSkillCastAnimation();
	}
	activeModel = nextModel;
	nextModel->SwitchModel(previous);
}

bool CharacterModelManager::UpdatePassengingVehicle(const VehicleType *vehicleType, std::uint8_t seatIndex)
{
	if (vehicleType == dirtyVehicleType && (!vehicleType || seatIndex == dirtySeatIndex))
		return false;
	dirtyVehicleType = vehicleType;
	dirtySeatIndex = seatIndex;
	ActiveModel(); // a character that spawns in a seat: the main model has the equipment
	BaseCharacterModel *seatModel = vehicleType ? FindSeatModel(vehicleType, seatIndex) : nullptr;
	SwitchModel(seatModel ? seatModel : MainModel());
	return true;
}

void CharacterModelManager::SetIsHide(std::uint8_t setter, bool isHide)
{
	if (hideStates[setter] == isHide)
		return;
	hideStates[setter] = isHide;
	UpdateVisibleState();
}

void CharacterModelManager::SetIsFps(bool value)
{
	if (std::exchange(isFps, value) != value)
		UpdateVisibleState();
}

void CharacterModelManager::UpdateVisibleState()
{
	if (isModelShared)
		return;
	if (BaseCharacterModel *model = MainModel())
		model->SetVisibleState(IsHide() ? EVisibleState::Invisible
							   : isFps  ? EVisibleState::Fps
										: EVisibleState::Visible);
	if (fpsModel)
		fpsModel->Self().SetActive(isFps);
}

BaseCharacterModel *CharacterModelManager::InstantiateFpsModel(SceneObject &container)
{
	const BaseCharacterModel *current = ActiveModel();
	const auto *variants = MainModel()->Get<ModelVariants>();
	const BaseCharacterModel *prefab = fpsModelPrefab || !variants ? fpsModelPrefab : variants->fpsModelPrefab;
	if (!prefab)
		return nullptr;
	BaseCharacterModel &model = Instantiate(*prefab, {.parent = &container});
	fpsModel = &model;
	model.Self().SetLocalPosition(fpsModelOffsets);
	model.Self().SetLocalRotation(IdentityRotation);
	model.SetEquipItems(current->GetEquipItems());
	model.SetEquipWeapons(current->GetEquipWeapons());
	UpdateVisibleState();
	return &model;
}

BaseCharacterModel *CharacterModelManager::FindSeatModel(const VehicleType *vehicleType, std::uint8_t seatIndex) const
{
	const auto *variants = MainModel()->Get<ModelVariants>();
	for (const auto *list : {&vehicleModels, variants ? &variants->vehicleModels : &vehicleModels})
		for (auto entry = list->rbegin(); entry != list->rend(); ++entry)
			if (entry->vehicleType == vehicleType)
				return seatIndex < entry->modelsForEachSeats.size() ? entry->modelsForEachSeats[seatIndex].Get()
																	: nullptr;
	return nullptr;
}

void ModelVariants::Describe(ClassInfo<ModelVariants> &c)
{
	c.Base<Component>();
	c.Fields<&ModelVariants::fpsModelPrefab, &ModelVariants::vehicleModels>();
}

}
