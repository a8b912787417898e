#pragma once

#include <map>
#include <string>
#include <vector>

#include "character/inventory/EquipWeapons.h"
#include "character/records/Records.h"
#include "engine/core/async/Routine.h"
#include "entity/movement/IMoveableModel.h"
#include "model/animation/AnimActionType.h"
#include "model/base/GameEntityModel.h"
#include "model/equipment/EquipmentLook.h"

namespace Talvaro
{

class BaseEquipmentEntity;
class BaseSkill;
class CharacterBuff;
class CharacterModelManager;
class WeaponType;
struct EquipmentModel;

// A model that flinches.
class IHittableModel
{
public:
	virtual void PlayHitAnimation() = 0;

protected:
	~IHittableModel() = default;
};

// The visual of a character: shows its weapons, armor and buff effects, animates it, and tells combat when each action
// hits. It is passive: the entity pushes its state in, and the model changes only what differs. The timing queries
// give the same answers on every peer, with or without graphics.
class BaseCharacterModel : public GameEntityModel, public IMoveableModel, public IHittableModel, public IJumppableModel
{
public:
	static void Describe(ClassInfo<BaseCharacterModel> &c);

	// EquipmentContainerSetters on and below the model are added when the template is loaded.
	std::vector<EquipmentContainer> equipmentContainers;
	std::vector<MaterialPtr> weaponEffects;  // glow overlays: item levels 4 and 5, then 6 to 10
	std::vector<Ref<SceneObject>> particles; // glow templates: item levels 6 to 10
	std::vector<Ref<SceneObject>> bodyParts; // the meshes of their children take the body and eye colours

	// Each of these is true for a model without a manager.
	CharacterModelManager *ModelManager() const;
	bool IsMainModel() const;
	bool IsFpsModel() const;
	bool IsMainOrFpsModel() const { return IsMainModel() || IsFpsModel(); }

	// --- Equipment and buffs.
	virtual void SetEquipWeapons(const EquipWeapons &value);
	virtual void SetEquipItems(std::vector<Shared<CharacterItem>> value);
	virtual void SetBuffs(std::vector<Shared<CharacterBuff>> value);
	// Templates, so that a braced list selects the overloads above.
	template <class T> void SetEquipItems(const RecordList<T> &value)
	{
		SetEquipItems(std::vector<T>(value.begin(), value.end()));
	}
	template <class T> void SetBuffs(const RecordList<T> &value)
	{
		SetBuffs(std::vector<T>(value.begin(), value.end()));
	}
	const EquipWeapons &GetEquipWeapons() const { return equipWeapons; }
	const std::vector<Shared<CharacterItem>> &GetEquipItems() const { return equipItems; }

	// Becomes the active model. Takes over the previous model's data and what it shows; nothing is created again.
	virtual void SwitchModel(BaseCharacterModel *previousModel);

	// The first container of this name that has a transform, or null.
	const EquipmentContainer *FindEquipmentContainer(std::string_view equipSocket) const;
	const std::vector<Ref<BaseEquipmentEntity>> &GetEquipmentEntities(const std::string &equipPosition) const;
	// Null for an empty hand, or an item whose model has none.
	BaseEquipmentEntity *GetRightHandEquipmentEntity() const;
	BaseEquipmentEntity *GetLeftHandEquipmentEntity() const;
	SceneObject *GetRightHandMissileDamageTransform() const;
	SceneObject *GetLeftHandMissileDamageTransform() const;
	// Only the two attack types play anything.
	void PlayWeaponLaunchEffect(AnimActionType animActionType) const;

	// --- Movement inputs, set every frame on clients.
	void SetIsDead(bool value) { isDead = value; }
	void SetMoveAnimationSpeedMultiplier(float value) override { moveAnimationSpeedMultiplier = value; }
	void SetMovementState(MovementState state, ExtraMovementState extraState, Vector2 direction) override;
	virtual void SetDefaultAnimations(); // resets the inputs: alive, standing on the ground
	void PlayHitAnimation() override {}
	void PlayJumpAnimation() override {}
	virtual void PlayMoveAnimation() = 0;

	// --- Actions. `dataId` is the weapon type's for attacks and reloads, and the skill's for skills. They wait in
	// unscaled time. An action lasts its total duration divided by the play speed.
	virtual Routine PlayActionAnimation(AnimActionType animActionType, int dataId, int index,
										float playSpeedMultiplier = 1.0f) = 0;
	virtual Routine PlaySkillCastClip(int dataId, float duration) = 0;
	virtual void StopActionAnimation() = 0;
	virtual void StopSkillCastAnimation() = 0;

	// --- Timing, in seconds at play speed 1. Each trigger is a wait counted from the previous one, and there is always
	// at least one. The total may be 0. An attack query with an index outside the list returns false, {0} and 0; skills
	// and reloads fall back to the model's defaults. The server draws the random index and sends it to the clients.
	virtual bool GetRandomRightHandAttackAnimation(int dataId, int &animationIndex,
												   std::vector<float> &triggerDurations, float &totalDuration) = 0;
	virtual bool GetRandomLeftHandAttackAnimation(int dataId, int &animationIndex, std::vector<float> &triggerDurations,
												  float &totalDuration) = 0;
	virtual bool GetRightHandAttackAnimation(int dataId, int animationIndex, std::vector<float> &triggerDurations,
											 float &totalDuration) = 0;
	virtual bool GetLeftHandAttackAnimation(int dataId, int animationIndex, std::vector<float> &triggerDurations,
											float &totalDuration) = 0;
	virtual bool GetSkillActivateAnimation(int dataId, std::vector<float> &triggerDurations, float &totalDuration) = 0;
	virtual bool GetRightHandReloadAnimation(int dataId, std::vector<float> &triggerDurations,
											 float &totalDuration) = 0;
	virtual bool GetLeftHandReloadAnimation(int dataId, std::vector<float> &triggerDurations, float &totalDuration) = 0;
	virtual SkillActivateAnimationType UseSkillActivateAnimationType(int dataId) = 0;

	// The same queries by asset.
	bool GetRandomRightHandAttackAnimation(const WeaponType &weaponType, int &animationIndex,
										   std::vector<float> &triggerDurations, float &totalDuration);
	bool GetRandomLeftHandAttackAnimation(const WeaponType &weaponType, int &animationIndex,
										  std::vector<float> &triggerDurations, float &totalDuration);
	bool GetSkillActivateAnimation(const BaseSkill &skill, std::vector<float> &triggerDurations, float &totalDuration);
	bool GetRightHandReloadAnimation(const WeaponType &weaponType, std::vector<float> &triggerDurations,
									 float &totalDuration);
	bool GetLeftHandReloadAnimation(const WeaponType &weaponType, std::vector<float> &triggerDurations,
									float &totalDuration);
	SkillActivateAnimationType UseSkillActivateAnimationType(const BaseSkill &skill);

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	// Called for each newly created equipment object.
	virtual void AddingNewModel(SceneObject &newModel, const EquipmentContainer &equipmentContainer) {}
	// False for a main or seat model while another one shows the character. They may share an animator.
	bool IsInControl() const;
	void ResetMovementInputs();

	bool isDead = false;
	float moveAnimationSpeedMultiplier = 1.0f;
	MovementState movementState = MovementState::IsGrounded;
	ExtraMovementState extraMovementState = ExtraMovementState::None;
	Vector2 direction2D{0.0f, -1.0f};

private:
	// What one equip position shows.
	struct ShownItem
	{
		int dataId = 0, level = 0;
		std::vector<std::pair<std::string, Ref<SceneObject>>> objects; // by socket; null for pre-placed ones
		std::vector<Ref<BaseEquipmentEntity>> entities;
	};
	struct ShownEffect
	{
		Ref<GameEffect> effect;
		unsigned generation; // the pooled instance may have been reused since
	};

	void InstantiateEquipModel(const std::string &equipPosition, const CharacterItem &item,
							   const std::vector<EquipmentModel> &equipmentModels);
	SceneObject &CreateEquipmentObject(const std::string &equipPosition, int itemLevel,
									   const EquipmentModel &equipmentModel, const EquipmentContainer &container);
	void ApplyLevelLook(SceneObject &equipment, int itemLevel) const;
	void DestroyEquipModel(const std::string &equipPosition);
	void ShareSocketsOf(const BaseCharacterModel &mainModel);

	mutable Ref<CharacterModelManager> modelManager;

	// Handed over by SwitchModel.
	EquipWeapons equipWeapons;
	std::vector<Shared<CharacterItem>> equipItems;
	std::vector<Shared<CharacterBuff>> buffs;
	std::map<std::string, ShownItem> shownItems;                  // by equip position
	std::map<std::string, std::vector<ShownEffect>> shownEffects; // by buff key
	AppearanceColors colors;
};

}
