#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "core/game/GameMessage.h"
#include "entity/combat/CharacterAttackComponent.h"

namespace Talvaro
{

// A character's use of active skills: cost and cooldown, the cast, then triggers like those of an attack. The owner
// requests, the server decides, and every peer runs the same routine.
class CharacterSkillComponent : public Component
{
public:
	static void Describe(ClassInfo<CharacterSkillComponent> &c);

	// Raised on every peer at each trigger: skill, level, isLeftHand, weapon, hit index, damage, aim.
	Event<BaseSkill *, std::int16_t, bool, const CharacterItem *, int, const DamageAmounts &, Vector3>
		onUseSkillRoutine;

	// Owning client: by skill data id, the unscaled time of the latest error message about a skill item.
	std::map<int, double> requestUseSkillErrorTime;

	// --- Owning client, or the server for a monster. They return whether the request was sent.
	bool ValidateRequestUseSKill(int dataId, bool isLeftHand);
	bool RequestUseSkill(int dataId, bool isLeftHand);
	bool RequestUseSkill(int dataId, bool isLeftHand, Vector3 aimPosition);

	// --- Any peer.
	bool CanUseSkill() const;
	// The skill's CanUse check, and whether the weapon has ammunition for it.
	bool CanStartSkill(BaseSkill &skill, std::int16_t level, bool isLeftHand, GameMessage &gameMessage,
					   bool isItem = false) const;
	virtual AttackingData GetUsingSkillData(BaseSkill *skill, bool isLeftHand) const;
	// The length of the latest cast and what remains of it, in seconds. Both are 0 after an interruption.
	float CastingSkillDuration() const { return castingDuration; }
	float CastingSkillCountDown() const;
	bool IsCastingSkillCanBeInterrupted() const; // an interruptible cast is running
	bool IsCastingSkillInterrupted() const;      // until the cast time is over

	// --- Server.
	// Starts a skill that has passed CanStartSkill.
	bool StartSkill(BaseSkill &skill, std::int16_t level, bool isLeftHand, std::optional<Vector3> aimPosition);
	// Start the routine on all peers. False for a dead character.
	bool RequestPlaySkillAnimation(bool isLeftHand, std::uint8_t animationIndex, int dataId, std::int16_t level);
	bool RequestPlaySkillAnimationWithAimPosition(bool isLeftHand, std::uint8_t animationIndex, int dataId,
												  std::int16_t level, Vector3 aimPosition);
	// Ends an interruptible cast on all peers; otherwise does nothing. Called on damage and on death.
	void InterruptCastingSkill();

	// --- Remote functions, registered by the character.
	void NetFuncUseSkill(std::int32_t dataId, bool isLeftHand); // server
	void NetFuncUseSkillWithAimPosition(std::int32_t dataId, bool isLeftHand, Vector3 aimPosition);
	void NetFuncPlayUseSkill(bool isLeftHand, std::uint8_t animationIndex, std::int32_t dataId,
							 std::int16_t level); // everyone
	void NetFuncPlayUseSkillWithAimPosition(bool isLeftHand, std::uint8_t animationIndex, std::int32_t dataId,
											std::int16_t level, Vector3 aimPosition);
	virtual void NetFuncSkillCastingInterrupted(); // everyone

protected:
	BaseCharacterEntity &Character() const;
	virtual void UseSkillFunction(int dataId, bool isLeftHand, std::optional<Vector3> aimPosition);
	virtual void PlayUseSkillFunction(bool isLeftHand, std::uint8_t animationIndex, int dataId, std::int16_t level,
									  std::optional<Vector3> aimPosition);

private:
	// The state of one run of the routine. An interruption concerns the latest run only.
	struct Cast
	{
		bool canBeInterrupted = false;
		bool isInterrupted = false;
	};

	Routine UseSkillRoutine(BaseSkill *skill, std::int16_t level, bool isLeftHand, std::uint8_t animationIndex,
							std::optional<Vector3> aimPosition);
	void PaySkillCost(BaseSkill &skill, std::int16_t level);

	mutable BaseCharacterEntity *character = nullptr; // on the same object
	std::weak_ptr<Cast> latestCast;                   // owned by its routine
	const BaseSkill *latestSkill = nullptr;
	std::optional<double> firstTriggerTime; // of the latest run, unscaled
	float castingDuration = 0.0f;
	double castingEndTime = 0.0; // game time
};

}
