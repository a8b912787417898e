#include "model/creation/CharacterCreator_BaseCharacterModel.h"

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/animation/SkinnedRenderer.h"

namespace Talvaro
{

namespace
{

void ReportNotImplemented(std::string_view operation)
{
	LogError("[CharacterCreator_BaseCharacterModel] {} is not implemented", operation);
}

bool ReportNoTiming(std::string_view operation, std::vector<float> &triggers, float &total)
{
	ReportNotImplemented(operation);
	triggers = {0.0f};
	total = 0.0f;
	return false;
}

}

void CharacterCreator_BaseCharacterModel::Describe(ClassInfo<CharacterCreator_BaseCharacterModel> &c)
{
	c.Base<BaseCharacterModel>();
}

BaseEquipmentEntity *CharacterCreator_BaseCharacterModel::InstantiateEquipModel(const std::string &, int, int,
																				const std::vector<EquipmentModel> &)
{
	LogError("Extra");
	return nullptr;
}

void CharacterCreator_BaseCharacterModel::PlayMoveAnimation()
{
	ReportNotImplemented(__func__);
}

Routine CharacterCreator_BaseCharacterModel::PlayActionAnimation(AnimActionType, int, int, float)
{
	ReportNotImplemented(__func__);
	return {};
}

Routine CharacterCreator_BaseCharacterModel::PlaySkillCastClip(int, float)
{
	ReportNotImplemented(__func__);
	return {};
}

void CharacterCreator_BaseCharacterModel::StopActionAnimation()
{
	ReportNotImplemented(__func__);
}

void CharacterCreator_BaseCharacterModel::StopSkillCastAnimation()
{
	ReportNotImplemented(__func__);
}

bool CharacterCreator_BaseCharacterModel::GetRandomRightHandAttackAnimation(int, int &index,
																			std::vector<float> &triggers, float &total)
{
	index = 0;
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetRandomLeftHandAttackAnimation(int, int &index,
																		   std::vector<float> &triggers, float &total)
{
	index = 0;
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetRightHandAttackAnimation(int, int, std::vector<float> &triggers,
																	  float &total)
{
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetLeftHandAttackAnimation(int, int, std::vector<float> &triggers,
																	 float &total)
{
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetSkillActivateAnimation(int, std::vector<float> &triggers, float &total)
{
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetRightHandReloadAnimation(int, std::vector<float> &triggers, float &total)
{
	return ReportNoTiming(__func__, triggers, total);
}

bool CharacterCreator_BaseCharacterModel::GetLeftHandReloadAnimation(int, std::vector<float> &triggers, float &total)
{
	return ReportNoTiming(__func__, triggers, total);
}

SkillActivateAnimationType CharacterCreator_BaseCharacterModel::UseSkillActivateAnimationType(int)
{
	ReportNotImplemented(__func__);
	return SkillActivateAnimationType::UseActivateAnimation;
}

void CharacterCreator_BaseCharacterModel::AddingNewModel(SceneObject &newModel,
														 const EquipmentContainer &equipmentContainer)
{
	if (auto *body = equipmentContainer.transform->GetInParents<SkinnedRenderer>())
		for (SkinnedRenderer *mesh : newModel.GetAllInChildren<SkinnedRenderer>(true))
			mesh->FollowSkeleton(*body);
}

}
