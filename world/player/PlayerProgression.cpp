/*
 * Carries out a player's requests to spend stat and skill points, to add or use guild skills and
 * to assign hotkeys. The ids come from the client, so nothing is changed before a check here or in
 * the called function has passed. Attribute and skill points are charged only after the addition
 * has succeeded. Guild skill additions go to the session's guild service, while hotkeys are
 * bounded here and kept in the character's own records.
 */
#include "world/player/PlayerProgression.h"

#include "character/records/CharacterLookups.h"
#include "character/records/ItemHotkeys.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/GuildService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerProgression::Describe(ClassInfo<PlayerProgression> &c)
{
	c.Base<Component>();
}

void PlayerProgression::NetFuncAddAttribute(std::int32_t dataId)
{
	if (Player().IsDead())
		return;
	GameMessage message = GameMessage::None;
	// The point is taken only on success, so a refused request costs nothing: 5 points become 4,
	// or stay 5. A refusal that leaves `message` at None is silent.
	if (AddAttribute(Player(), message, dataId, 1, -1))
		Player().SetStatPoint(static_cast<std::int16_t>(Player().StatPoint() - 1));
	else if (message != GameMessage::None)
		Player().SendGameMessage(message);
}

void PlayerProgression::NetFuncAddSkill(std::int32_t dataId)
{
	if (Player().IsDead())
		return;
	GameMessage message = GameMessage::None;
	if (AddSkill(Player(), message, dataId, 1, -1))
		Player().SetSkillPoint(static_cast<std::int16_t>(Player().SkillPoint() - 1));
	else if (message != GameMessage::None)
		Player().SendGameMessage(message);
}

void PlayerProgression::NetFuncAddGuildSkill(std::int32_t dataId)
{
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton(); session && !Player().IsDead())
		session->Guilds().AddGuildSkill(Player(), dataId);
}

void PlayerProgression::NetFuncUseGuildSkill(std::int32_t dataId)
{
	const GuildSkill *skill = GameInstance::GuildSkills().Find(dataId);
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Null covers both a missing session and a refusal by the guild service, so the one test of
	// `guild` below handles both.
	const GuildData *guild = session ? session->Guilds().CanUseGuildSkill(Player(), dataId) : nullptr;
	if (Player().IsDead() || !skill || skill->GetSkillType() != GuildSkillType::Active || !guild)
		return;

	// The level is the guild's own for this skill, and the same value drives both the use and the
	// buff.
	const std::int16_t level = guild->GetSkillLevel(dataId);
	const auto usage = CharacterSkillUsage::Create(SkillUsageType::GuildSkill, dataId);
	usage->Use(Player(), level);
	Player().SkillUsages().Add(usage);
	Player().ApplyBuff(dataId, BuffType::GuildSkillBuff, level, &Player());
}

void PlayerProgression::NetFuncAssignHotkey(const std::string &hotkeyId, HotkeyType type, const std::string &relateId)
{
	// Unbounded, a client could park hundreds of megabytes in the server's memory.
	constexpr std::size_t maxIdBytes = 400; // the database's 100 characters, in UTF-8
	if (hotkeyId.size() > maxIdBytes || relateId.size() > maxIdBytes)
		return;

	// Only item hotkeys have their id converted, with the help of this player's data. Other types
	// keep the client's string.
	const auto hotkey = std::make_shared<CharacterHotkey>(
		CharacterHotkey{hotkeyId, type, type == HotkeyType::Item ? MakeItemHotkey(Player(), relateId) : relateId});
	Records<CharacterHotkey> &hotkeys = Player().Hotkeys();
	// A known id is replaced in place, which works even when the list is full. Only a new id needs
	// room: with 255 hotkeys stored, it is dropped without a message.
	if (const int index = IndexOfHotkey(Player(), hotkeyId); index >= 0)
		hotkeys.Set(index, hotkey);
	else if (hotkeys.Count() < MaxHotkeys)
		hotkeys.Add(hotkey);
}

}
