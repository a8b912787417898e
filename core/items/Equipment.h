#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "character/stats/CharacterStats.h"
#include "core/rules/Amounts.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class PlayerCharacter;
class SceneObject;

// The requirements for equipping an item.
struct EquipmentRequirement
{
	PlayerCharacter *character = nullptr; // null: any class
	std::int16_t level = 0;               // of the character
	std::vector<AttributeAmount> attributeAmounts;
	static void Describe(ClassInfo<EquipmentRequirement> &c);
};

// The model attached to the character while the item is equipped.
struct EquipmentModel
{
	std::string equipSocket;
	bool useInstantiatedObject = false;
	Ref<SceneObject> model; // template
	int instantiatedObjectIndex = 0;
	static void Describe(ClassInfo<EquipmentModel> &c);
};

// The crosshair's spread, in pixels.
struct CrosshairSetting
{
	bool hidden = false;
	float expandPerFrameWhileMoving = 0.0f;
	float expandPerFrameWhileAttacking = 0.0f;
	float shrinkPerFrame = 0.0f;
	float minSpread = 0.0f;
	float maxSpread = 0.0f;
	static void Describe(ClassInfo<CrosshairSetting> &c);
};

// The bonus of a socket enhancer or of one tier of an equipment set.
struct EquipmentBonus
{
	CharacterStats stats;
	CharacterStats statsRate;
	std::vector<AttributeAmount> attributes;
	std::vector<AttributeAmount> attributesRate;
	std::vector<ResistanceAmount> resistances;
	std::vector<ArmorAmount> armors;
	std::vector<DamageAmount> damages;
	std::vector<SkillLevel> skills;
	static void Describe(ClassInfo<EquipmentBonus> &c);
};

}
