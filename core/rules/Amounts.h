#pragma once

#include <cstdint>

#include "core/util/Incremental.h"
#include "core/util/MinMaxFloat.h"

// The (key, amount) entries that data assets list. The ...Incremental variants scale with a level.
namespace Talvaro
{

template <class T> class ClassInfo;
class Attribute;
class BaseItem;
class BaseSkill;
class DamageElement;

struct ItemAmount
{
	BaseItem *item = nullptr;
	std::int16_t amount = 0;
	static void Describe(ClassInfo<ItemAmount> &c);
};

struct AttributeAmount
{
	Attribute *attribute = nullptr;
	float amount = 0.0f;
	static void Describe(ClassInfo<AttributeAmount> &c);
};

struct AttributeIncremental
{
	Attribute *attribute = nullptr;
	IncrementalFloat amount;
	static void Describe(ClassInfo<AttributeIncremental> &c);
};

// Here and below, a null damage element means the default element.
struct ResistanceAmount
{
	DamageElement *damageElement = nullptr;
	float amount = 0.0f;
	static void Describe(ClassInfo<ResistanceAmount> &c);
};

struct ResistanceIncremental
{
	DamageElement *damageElement = nullptr;
	IncrementalFloat amount;
	static void Describe(ClassInfo<ResistanceIncremental> &c);
};

struct ArmorAmount
{
	DamageElement *damageElement = nullptr;
	float amount = 0.0f;
	static void Describe(ClassInfo<ArmorAmount> &c);
};

struct ArmorIncremental
{
	DamageElement *damageElement = nullptr;
	IncrementalFloat amount;
	static void Describe(ClassInfo<ArmorIncremental> &c);
};

struct DamageAmount
{
	DamageElement *damageElement = nullptr;
	MinMaxFloat amount;
	static void Describe(ClassInfo<DamageAmount> &c);
};

struct DamageIncremental
{
	DamageElement *damageElement = nullptr;
	IncrementalMinMaxFloat amount;
	static void Describe(ClassInfo<DamageIncremental> &c);
};

// A fraction of the weapon's damage, dealt as the given element.
struct DamageInflictionAmount
{
	DamageElement *damageElement = nullptr;
	float rate = 0.0f;
	static void Describe(ClassInfo<DamageInflictionAmount> &c);
};

struct DamageInflictionIncremental
{
	DamageElement *damageElement = nullptr;
	IncrementalFloat rate;
	static void Describe(ClassInfo<DamageInflictionIncremental> &c);
};

// Bonus damage per point of an attribute.
struct DamageEffectivenessAttribute
{
	Attribute *attribute = nullptr;
	float effectiveness = 0.0f;
	static void Describe(ClassInfo<DamageEffectivenessAttribute> &c);
};

struct SkillLevel
{
	BaseSkill *skill = nullptr;
	std::int16_t level = 0;
	static void Describe(ClassInfo<SkillLevel> &c);
};

}
