#include "ui/game/hud/BaseUISceneGameplay.h"

#include <algorithm>
#include <iterator>

#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/widgets/UICombatText.h"
#include "ui/game/hud/UIGameMessageHandler.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void BaseUISceneGameplay::Describe(ClassInfo<BaseUISceneGameplay> &c)
{
	c.Base<Component>();
	c.Fields<&BaseUISceneGameplay::combatTextTransform, &BaseUISceneGameplay::uiCombatTextMiss,
			 &BaseUISceneGameplay::uiCombatTextNormalDamage, &BaseUISceneGameplay::uiCombatTextCriticalDamage,
			 &BaseUISceneGameplay::uiCombatTextBlockedDamage, &BaseUISceneGameplay::uiCombatTextHpRecovery,
			 &BaseUISceneGameplay::uiCombatTextMpRecovery, &BaseUISceneGameplay::uiCombatTextPirodoRecovery,
			 &BaseUISceneGameplay::uiCombatTextFoodRecovery, &BaseUISceneGameplay::uiCombatTextWaterRecovery,
			 &BaseUISceneGameplay::uiCombatTextOwnDamage>();
}

BaseUISceneGameplay *BaseUISceneGameplay::Singleton()
{
	return Application::Current().Get<Ref<BaseUISceneGameplay>>();
}

bool BaseUISceneGameplay::IsBlockController()
{
	return UISceneGlobal::IsAnyDialogVisible();
}

void BaseUISceneGameplay::ShowNotice(const std::string &text)
{
	if (auto *messages = GetInChildren<UIGameMessageHandler>(true))
		messages->ShowNotice(text);
}

void BaseUISceneGameplay::PrepareCombatText(DamageableEntity *entity, CombatAmountType type, int amount)
{
	const BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	if (!entity || !player ||
		Distance(player->Position(), entity->Position()) > GameInstance::Singleton()->combatTextDistance)
		return;

	const bool isRecovery = type >= CombatAmountType::HpRecovery;
	auto queue = std::ranges::find_if(spawningCombatTexts, [&](const CombatTextQueue &candidate)
									  { return candidate.entity == entity && candidate.isRecovery == isRecovery; });
	if (queue == spawningCombatTexts.end())
		queue = spawningCombatTexts.insert(
			queue,
			{.entity = entity, .isRecovery = isRecovery, .nextTime = App().clock.UnscaledTime() + CombatTextInterval});
	if (isRecovery)
		for (auto &[waitingType, waitingAmount] : queue->amounts)
			if (waitingType == type && (waitingAmount < 0) == (amount < 0))
			{
				waitingAmount = SaturatingAdd(waitingAmount, amount);
				return;
			}
	queue->amounts.emplace_back(type, amount);
}

void BaseUISceneGameplay::SpawnCombatText(SceneObject &followed, CombatAmountType type, int amount)
{
	const UICombatText *byType[] = {uiCombatTextMiss,           uiCombatTextNormalDamage, uiCombatTextCriticalDamage,
									uiCombatTextBlockedDamage,  uiCombatTextHpRecovery,   uiCombatTextMpRecovery,
									uiCombatTextPirodoRecovery, uiCombatTextFoodRecovery, uiCombatTextWaterRecovery};
	if (const auto index = static_cast<std::size_t>(type); index < std::size(byType))
		SpawnCombatText(followed, byType[index], amount);
}

void BaseUISceneGameplay::SpawnCombatText(SceneObject &followed, const UICombatText *prefab, int amount)
{
	if (!combatTextTransform || !prefab)
		return;
	UICombatText &text = Instantiate(*prefab, {.parent = combatTextTransform});
	text.CacheObjectFollower().SetTargetObject(&followed);
	text.SetAmount(amount);
}

void BaseUISceneGameplay::OnCreate()
{
	App().Get<Ref<BaseUISceneGameplay>>() = this;
	App().Get<CombatEvents>().onCombatAmount.Add(this, &BaseUISceneGameplay::PrepareCombatText);
}

void BaseUISceneGameplay::OnUpdate()
{
	std::erase_if(spawningCombatTexts, [](const CombatTextQueue &queue) { return !queue.entity; });
	const double now = App().clock.UnscaledTime();
	for (CombatTextQueue &queue : spawningCombatTexts)
	{
		if (queue.amounts.empty() || now < queue.nextTime)
			continue;
		const auto [type, amount] = queue.amounts.front();
		queue.amounts.pop_front();
		queue.nextTime = now + (queue.isRecovery ? RecoveryTextInterval : CombatTextInterval);
		const bool isDamage = type == CombatAmountType::NormalDamage || type == CombatAmountType::CriticalDamage;
		if (isDamage && uiCombatTextOwnDamage &&
			queue.entity.Get() == BasePlayerCharacterController::GetOwningCharacter())
			SpawnCombatText(queue.entity->CombatTextTransform(), uiCombatTextOwnDamage.Get(), amount);
		else
			SpawnCombatText(queue.entity->CombatTextTransform(), type, amount);
	}
}
}
