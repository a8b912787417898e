#include "entity/combat/ActionTiming.h"

#include <algorithm>

#include "engine/core/scene/Application.h"

namespace Talvaro
{

std::vector<double> ActionTiming::TriggerTimes(double period) const
{
	const double scale = totalDuration > 0.0f ? period / totalDuration : 0.0;
	std::vector<double> times;
	double time = 0.0;
	for (const float duration : triggerDurations)
	{
		time += std::max(duration, 0.0f) * scale;
		times.push_back(time);
		if (time >= period)
			break;
	}
	return times;
}

ActionTiming GetAnimationData(BaseCharacterEntity &character, AnimActionType type, int dataId, int animationIndex)
{
	ActionTiming timing{.animationIndex = animationIndex};
	BaseCharacterModel *model = character.CharacterModel();
	if (!model)
		return timing;
	switch (type)
	{
	case AnimActionType::AttackRightHand:
		model->GetRightHandAttackAnimation(dataId, animationIndex, timing.triggerDurations, timing.totalDuration);
		break;
	case AnimActionType::AttackLeftHand:
		model->GetLeftHandAttackAnimation(dataId, animationIndex, timing.triggerDurations, timing.totalDuration);
		break;
	case AnimActionType::SkillRightHand:
	case AnimActionType::SkillLeftHand:
		model->GetSkillActivateAnimation(dataId, timing.triggerDurations, timing.totalDuration);
		break;
	case AnimActionType::ReloadRightHand:
		model->GetRightHandReloadAnimation(dataId, timing.triggerDurations, timing.totalDuration);
		break;
	case AnimActionType::ReloadLeftHand:
		model->GetLeftHandReloadAnimation(dataId, timing.triggerDurations, timing.totalDuration);
		break;
	case AnimActionType::None:
	case AnimActionType::Generic:
		break;
	}
	return timing;
}

ActionTiming GetRandomAnimationData(BaseCharacterEntity &character, AnimActionType type, int dataId)
{
	BaseCharacterModel *model = character.CharacterModel();
	ActionTiming timing;
	if (model && type == AnimActionType::AttackRightHand)
		model->GetRandomRightHandAttackAnimation(dataId, timing.animationIndex, timing.triggerDurations,
												 timing.totalDuration);
	else if (model && type == AnimActionType::AttackLeftHand)
		model->GetRandomLeftHandAttackAnimation(dataId, timing.animationIndex, timing.triggerDurations,
												timing.totalDuration);
	else
		timing = GetAnimationData(character, type, dataId, 0);
	return timing;
}

double RequestLead(const BaseCharacterEntity &character)
{
	constexpr double longest = 0.4;
	if (character.IsOwnerClient())
		return character.IsServer()
				   ? 0.0
				   : std::min(character.action.TimeSinceRequest(character.App().clock.UnscaledTime()), longest);
	return character.IsServer() && character.GetConnectionId() != NoConnection ? longest : 0.0;
}

Milliseconds Until(const Application &app, double deadline)
{
	return {static_cast<std::int64_t>((deadline - app.clock.UnscaledTime()) * 1000.0)};
}

}
