#pragma once

#include <cstdint>

#include "character/records/Shared.h"

namespace Talvaro
{

class BaseSkill;
class GuildSkill;
class ICharacterData;
class NetReader;
class NetWriter;

enum class SkillUsageType : std::uint8_t
{
	Skill = 0,
	GuildSkill = 1,
};

// A skill that is cooling down.
class CharacterSkillUsage
{
public:
	SkillUsageType type = SkillUsageType::Skill;
	std::int32_t dataId = 0;
	float coolDownRemainsDuration = 0.0f; // seconds

	static const Shared<CharacterSkillUsage> &Empty(); // sentinel; must not be modified
	static Shared<CharacterSkillUsage> Create(SkillUsageType type, std::int32_t dataId);

	BaseSkill *GetSkill() const;
	GuildSkill *GetGuildSkill() const;

	// Starts the cooldown and consumes the skill's mana. Fatigue rises by the same amount, and an exhausted character
	// also loses that much hp. A character without enough mana pays nothing.
	void Use(ICharacterData &character, std::int16_t level);

	void Update(float deltaTime) { coolDownRemainsDuration -= deltaTime; }
	bool ShouldRemove() const { return coolDownRemainsDuration <= 0.0f; }

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterSkillUsage &) const = default;
};

}
