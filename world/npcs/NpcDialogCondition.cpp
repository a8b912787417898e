/*
 * Decides whether a player meets a condition on level, quest progress, faction or a custom method.
 * IsPass looks up the player's record of the quest once, and both the quest cases and the custom
 * methods work from it. A custom method is bound at load time from its text and called through
 * reflection, with its answer coming back in the query.
 */
#include "world/npcs/NpcDialogCondition.h"

#include "character/records/CharacterQuest.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/actors/Faction.h"
#include "core/actors/Quest.h"

namespace Talvaro
{

bool NpcDialogConditionData::Invoke(const NpcDialogQuery &query) const
{
	// The answer starts as false, so a method that never writes it makes the condition fail.
	if (target && method)
		method->call(*target, *method, &query);
	return query.passes;
}

void ValueTraits<NpcDialogConditionData>::Load(NpcDialogConditionData &value, const Json &json, Loader &loader)
{
	value = {};
	// Split at the last dot, so the asset's name may contain dots itself: "Town.Rules.IsInGuild"
	// gives the asset "Town.Rules" and the method "IsInGuild".
	const std::size_t dot = json.AsString().rfind('.');
	if (dot == std::string::npos)
		return loader.ReportTypeMismatch(json, Name());
	auto *target = static_cast<Asset *>(loader.FindAsset(Json(json.AsString().substr(0, dot)), TypeOf<Asset>()));
	const MethodInfo *method = target ? target->Type().Method(json.AsString().substr(dot + 1)) : nullptr;
	// The argument type must match exactly, because Invoke passes the query as an untyped pointer.
	// On failure the value stays unbound, as it was reset above.
	if (method && method->argument == &ValueTypeOf<NpcDialogQuery>())
		value = {target, method};
	else
		loader.ReportProblem(json, "no method \"" + json.AsString() +
									   "\" that takes an NpcDialogQuery: the condition never passes");
}

std::string ValueTraits<NpcDialogConditionData>::Print(const NpcDialogConditionData &value)
{
	return value.method ? value.target->Name() + '.' + value.method->name : "unbound";
}

void NpcDialogCondition::Describe(ClassInfo<NpcDialogCondition> &c)
{
	c.Fields<&NpcDialogCondition::conditionType, &NpcDialogCondition::faction, &NpcDialogCondition::quest,
			 &NpcDialogCondition::conditionalLevel, &NpcDialogCondition::conditionData>();
}

bool NpcDialogCondition::IsPass(IPlayerCharacterData &character) const
{
	// The record is null both if no quest is set and if the player does not have it, so
	// QuestNotStarted passes in either case.
	const int index = quest ? IndexOfQuest(character, quest->DataId()) : -1;
	const CharacterQuest *record = index >= 0 ? character.Quests()[index].get() : nullptr;
	switch (conditionType)
	{
	case NpcDialogConditionType::LevelMoreThanOrEqual:
		return character.Level() >= conditionalLevel;
	case NpcDialogConditionType::LevelLessThanOrEqual:
		return character.Level() <= conditionalLevel;
	case NpcDialogConditionType::QuestNotStarted:
		return !record;
	case NpcDialogConditionType::QuestOngoing:
		return !record || !record->IsAllTasksDone(character);
	case NpcDialogConditionType::QuestTasksCompleted:
		return record && record->IsAllTasksDone(character);
	case NpcDialogConditionType::QuestCompleted:
		return record && record->isComplete;
	case NpcDialogConditionType::FactionIs:
		return faction && character.FactionId() == faction->DataId();
	case NpcDialogConditionType::Custom:
		return conditionData.Invoke({&character, record});
	}
	return true;
}

void NpcDialogConditions::Describe(ClassInfo<NpcDialogConditions> &c)
{
	c.Base<Asset>();
	c.Methods<&NpcDialogConditions::IsInGuild, &NpcDialogConditions::IsQuestUnderWay>();
}

void NpcDialogConditions::IsInGuild(const NpcDialogQuery &query)
{
	query.passes = query.character->GuildId() > 0;
}

void NpcDialogConditions::IsQuestUnderWay(const NpcDialogQuery &query)
{
	query.passes = query.quest && !query.quest->isComplete && !query.quest->IsAllTasksDone(*query.character);
}
}
