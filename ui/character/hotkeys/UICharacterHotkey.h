#pragma once

#include <optional>

#include "character/records/CharacterHotkey.h"
#include "engine/ui/input/Keys.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameData;
class BaseSkill;
class ICustomAimController;

// One slot of the hotkey bar. It shows a skill or an item of the local player and uses it on a click or on its key.
// What has aim controls is aimed first; see UICharacterHotkeys.
class UICharacterHotkey : public UISelectionEntry<CharacterHotkey>
{
public:
	static void Describe(ClassInfo<UICharacterHotkey> &c);

	Key key = Key::None;
	Ref<Image> imageIcon, imageCoolDownGage;
	TextRef uiTextAmount, uiTextCoolDown;
	Ref<SceneObject> objectEquipped, objectAiming; // active while the item is equipped; while the slot aims

	bool IsAssigned() const { return shown != nullptr; } // the player has its skill or item

	// Uses the slot or begins to aim it. Any running aim is cancelled; if that was this slot's, nothing else happens.
	void OnClickUse();
	void Use(std::optional<Vector3> aimPosition);
	std::optional<Vector3> UpdateAimControls(Vector2 axes);
	void FinishAimControls(bool isCancel);

protected:
	void UpdateData() override;
	void OnUpdate() override;

private:
	void UpdateCoolDown();

	// Game data, which outlives the slot.
	const BaseGameData *shown = nullptr;
	BaseSkill *usingSkill = nullptr;
	ICustomAimController *aimController = nullptr;
	std::int16_t usingSkillLevel = 0;

	// The cooldown is replicated in coarse steps, and counted down here in between.
	float replicatedCoolDown = 0.0f, coolDown = 0.0f;
	int shownSeconds = 0;
};

}
