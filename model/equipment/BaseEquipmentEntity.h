#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class GameEffect;
class SoundClip;

// Sits on the root of a weapon's or armor's model: knows the item's level, the muzzle and what plays on each attack.
class BaseEquipmentEntity : public Component
{
public:
	static void Describe(ClassInfo<BaseEquipmentEntity> &c);

	std::vector<Ref<GameEffect>> weaponLaunchEffects; // children of the weapon, not templates
	std::vector<SoundClip *> weaponLaunchSoundEffects;
	Ref<SceneObject> missileDamageTransform; // where missiles and rays start

	int Level() const { return level; }
	void SetLevel(int value);
	// True if it shows its level by itself; the character model then adds no glow.
	virtual bool HasLevelLook() const { return false; }

	// Plays one random launch effect and one random launch sound.
	void PlayWeaponLaunchEffect();

protected:
	void OnEnable() override;
	virtual void OnLevelChanged(int newLevel) = 0;

private:
	int level = 0;
};

}
