#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Toggle;

// Keeps toggles and objects in step with the local player's weapon set, and asks for the set whose toggle is turned on.
class UIEquipWeaponsManager : public Component
{
public:
	static void Describe(ClassInfo<UIEquipWeaponsManager> &c);

	struct ActivatingObjects
	{
		std::uint8_t equipWeaponSet = 0;
		Ref<Toggle> toggle;
		std::vector<Ref<SceneObject>> gameObjects; // active while the set is
		static void Describe(ClassInfo<ActivatingObjects> &c);
	};
	std::vector<ActivatingObjects> activatingObjects;

	void OnClickSwitchEquipWeaponSet(std::uint8_t equipWeaponSet);
	void UpdateActivatingObjects();

protected:
	void OnCreate() override;
	void OnEnable() override { UpdateActivatingObjects(); }
	void OnLateUpdate() override;

private:
	std::uint8_t dirtyEquipWeaponSet = 0; // the set last applied
	bool updatingActivatingObjects = false;
	std::optional<double> answerDeadline; // unscaled; the server doesn't report a refusal
};

}
