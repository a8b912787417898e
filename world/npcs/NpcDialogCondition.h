#pragma once

#include <cstdint>
#include <string>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

class CharacterQuest;
class Faction;
class IPlayerCharacterData;
class Quest;

enum class NpcDialogConditionType : std::uint8_t
{
	LevelMoreThanOrEqual = 0,
	LevelLessThanOrEqual = 1,
	QuestNotStarted = 2,
	QuestOngoing = 3, // its tasks are not done, which also holds before it is accepted
	QuestTasksCompleted = 4,
	QuestCompleted = 5,
	FactionIs = 6,
	Custom = 255,
};

// The argument of a custom condition's method. Reflected methods return nothing, so the answer goes into `passes`.
struct NpcDialogQuery
{
	IPlayerCharacterData *character = nullptr;
	const CharacterQuest *quest = nullptr; // the player's record of the condition's quest; null before they accept it
	mutable bool passes = false;

	static void Describe(ClassInfo<NpcDialogQuery> &) {}
};

// A custom condition: a reflected method of an asset that takes an NpcDialogQuery. It runs on the server and on the
// owning client, so it may only read what both know. Content writes "Asset.Method".
struct NpcDialogConditionData
{
	Asset *target = nullptr;
	const MethodInfo *method = nullptr;

	bool Invoke(const NpcDialogQuery &query) const; // false while unbound
};

template <> struct ValueTraits<NpcDialogConditionData> : Detail::PlainTraits<NpcDialogConditionData>
{
	static std::string Name() { return "a method of an asset (\"Asset.Method\")"; }
	static void Load(NpcDialogConditionData &value, const Json &json, Loader &loader);
	static std::string Print(const NpcDialogConditionData &value);
};

// A test that a player must pass to see and choose a menu entry.
struct NpcDialogCondition
{
	NpcDialogConditionType conditionType = NpcDialogConditionType::LevelMoreThanOrEqual;
	Faction *faction = nullptr;
	Quest *quest = nullptr;
	int conditionalLevel = 0;
	NpcDialogConditionData conditionData;

	static void Describe(ClassInfo<NpcDialogCondition> &c);

	bool IsPass(IPlayerCharacterData &character) const;
};

// The game's own custom conditions.
class NpcDialogConditions : public Asset
{
public:
	static void Describe(ClassInfo<NpcDialogConditions> &c);

	void IsInGuild(const NpcDialogQuery &query);
	void IsQuestUnderWay(const NpcDialogQuery &query); // accepted, and its tasks are not done
};

}
