#pragma once

#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

// A model for the creation screen: it shows equipment but does not animate. Every animation operation logs an error and
// does nothing else.
class CharacterCreator_BaseCharacterModel : public BaseCharacterModel
{
public:
	static void Describe(ClassInfo<CharacterCreator_BaseCharacterModel> &c);

	// An extension point that the base class does not call. Logs "Extra" and finds no entity.
	virtual BaseEquipmentEntity *InstantiateEquipModel(const std::string &equipPosition, int itemDataId, int itemLevel,
													   const std::vector<EquipmentModel> &equipmentModels);

	void SetDefaultAnimations() override { ResetMovementInputs(); }
	void PlayMoveAnimation() override;
	Routine PlayActionAnimation(AnimActionType, int, int, float) override;
	Routine PlaySkillCastClip(int, float) override;
	void StopActionAnimation() override;
	void StopSkillCastAnimation() override;
	bool GetRandomRightHandAttackAnimation(int, int &index, std::vector<float> &triggers, float &total) override;
	bool GetRandomLeftHandAttackAnimation(int, int &index, std::vector<float> &triggers, float &total) override;
	bool GetRightHandAttackAnimation(int, int, std::vector<float> &triggers, float &total) override;
	bool GetLeftHandAttackAnimation(int, int, std::vector<float> &triggers, float &total) override;
	bool GetSkillActivateAnimation(int, std::vector<float> &triggers, float &total) override;
	bool GetRightHandReloadAnimation(int, std::vector<float> &triggers, float &total) override;
	bool GetLeftHandReloadAnimation(int, std::vector<float> &triggers, float &total) override;
	SkillActivateAnimationType UseSkillActivateAnimationType(int) override;

protected:
	void AddingNewModel(SceneObject &newModel, const EquipmentContainer &equipmentContainer) override;
};

}
