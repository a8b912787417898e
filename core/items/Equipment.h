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

// What a character needs to wear or wield something.
struct EquipmentRequirement
{
	PlayerCharacter *character = nullptr; // none: any class
	std::int16_t level = 0;               // of the character
	std::vector<AttributeAmount> attributeAmounts;
	static void Describe(ClassInfo<EquipmentRequirement> &c);
};

// How a piece is shown on the character.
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

// What a socket enhancer, or a step of an equipment set, adds.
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
