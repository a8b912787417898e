#pragma once

#include <cstdint>

namespace Talvaro
{

template <class T> class ClassInfo;
class BaseSkill;

// A skill that a monster may use.
struct MonsterSkill
{
	BaseSkill *skill = nullptr;
	std::int16_t level = 0;
	float useRate = 0.0f;       // 0 to 1
	float useWhenHpRate = 0.0f; // usable only at or below this fraction of max HP; 0 or less: always
	static void Describe(ClassInfo<MonsterSkill> &c);
};

}
