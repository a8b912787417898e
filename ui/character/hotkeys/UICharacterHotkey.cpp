#include "ui/character/hotkeys/UICharacterHotkey.h"

#include <cmath>

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "control/base/BasePlayerCharacterController.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "core/util/GenericUtils.h"
#include "engine/ui/input/Input.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICharacterHotkey::Describe(ClassInfo<UICharacterHotkey> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("key", &UICharacterHotkey::key);
	c.Field("imageIcon", &UICharacterHotkey::imageIcon);
	c.Field("imageCoolDownGage", &UICharacterHotkey::imageCoolDownGage);
	c.Field("uiTextAmount", &UICharacterHotkey::uiTextAmount);
	c.Field("uiTextCoolDown", &UICharacterHotkey::uiTextCoolDown);
	c.Field("objectEquipped", &UICharacterHotkey::objectEquipped);
	c.Field("objectAiming", &UICharacterHotkey::objectAiming);
	c.Method("OnClickUse", &UICharacterHotkey::OnClickUse);
}

void UICharacterHotkey::OnClickUse()
{
	const bool wasAiming = UICharacterHotkeys::UsingHotkey() == this;
	UICharacterHotkeys::SetUsingHotkey(nullptr);
	if (wasAiming)
		return;
	// A skill at its first level is not aimed.
	if (aimController && (!usingSkill || usingSkillLevel > 1))
		UICharacterHotkeys::SetUsingHotkey(this);
	else
		Use({});
}

void UICharacterHotkey::Use(std::optional<Vector3> aimPosition)
{
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		controller->UseHotkey(Data().type, Data().relateId, aimPosition);
}

std::optional<Vector3> UICharacterHotkey::UpdateAimControls(Vector2 axes)
{
	return aimController ? aimController->UpdateAimControls(axes, usingSkillLevel) : std::nullopt;
}

void UICharacterHotkey::FinishAimControls(bool isCancel)
{
	if (aimController)
		aimController->FinishAimControls(isCancel);
}

void UICharacterHotkey::UpdateData()
{
	BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	BaseSkill *skill = nullptr;
	BaseItem *item = nullptr;
	ItemLocation location;
	bool isEquipped = false;
	usingSkillLevel = 0;
	if (player && Data().type == HotkeyType::Skill)
	{
		skill = GameInstance::Skills().Find(BaseGameData::MakeDataId(Data().relateId));
		if (const auto *level = skill ? player->Caches().Skills.Find(skill) : nullptr)
			usingSkillLevel = *level;
		else
			skill = nullptr;
	}
	else if (player && Data().type == HotkeyType::Item && !Data().relateId.empty())
	{
		isEquipped = IsEquipped(*player, Data().relateId, location);
		item = location.item->GetItem();
	}

	const BaseGameData *data = skill ? static_cast<BaseGameData *>(skill) : item;
	if (data != shown && UICharacterHotkeys::UsingHotkey() == this)
		UICharacterHotkeys::FinishHotkeyAimControls(true);
	shown = data;
	usingSkill = skill;
	aimController =
		skill && skill->IsActive() && usingSkillLevel > 0 ? skill : dynamic_cast<ICustomAimController *>(item);
	if (aimController && !aimController->HasCustomAimControls())
		aimController = nullptr;

	if (imageIcon)
		imageIcon->SetPicture(shown ? shown->icon : nullptr);
	uiTextAmount.SetText(item && location.item->amount > 1
							 ? Localize(UIFormatKeys::UI_FORMAT_SIMPLE, location.item->amount)
							 : std::string());
	SetActive(objectEquipped, isEquipped);
	if (auto *tooltip = Get<Tooltip>())
		tooltip->text = shown ? shown->Title() + '\n' + shown->Description() : std::string();
}

void UICharacterHotkey::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (key != Key::None && App().Get<Input>().WasPressed(key) && !GenericUtils::IsFocusInputField() &&
		!UISceneGlobal::IsAnyDialogVisible())
		OnClickUse();
	SetActive(objectAiming, UICharacterHotkeys::UsingHotkey() == this);
	UpdateCoolDown();
}

void UICharacterHotkey::UpdateCoolDown()
{
	BasePlayerCharacterEntity *player = usingSkill ? BasePlayerCharacterController::GetOwningCharacter() : nullptr;
	const int index = player ? IndexOfSkillUsage(*player, usingSkill->DataId(), SkillUsageType::Skill) : -1;
	const float replicated = index < 0 ? 0.0f : player->SkillUsages()[index]->coolDownRemainsDuration;
	if (std::exchange(replicatedCoolDown, replicated) != replicated)
		coolDown = replicated;
	else if (coolDown > 0.0f)
		coolDown = std::max(coolDown - DeltaTime(), 0.0f);
	else
		return;
	if (imageCoolDownGage)
		imageCoolDownGage->SetFill(
			coolDown > 0.0f ? coolDown / std::max(usingSkill->GetCoolDownDuration(usingSkillLevel), coolDown) : 0.0f);
	if (const int seconds = static_cast<int>(std::ceil(coolDown)); std::exchange(shownSeconds, seconds) != seconds)
		uiTextCoolDown.SetText(seconds > 0 ? Localize(UIFormatKeys::UI_FORMAT_SIMPLE, seconds) : std::string());
}

}
