#pragma once

#include <cstdint>
#include <string>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

enum class HotkeyType : std::uint8_t;

// A player's requests on their attributes, skills, guild skills and hotkeys.
class PlayerProgression : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerProgression> &c);

	static constexpr int MaxHotkeys = 255; // a character record counts them in one byte

	// --- Owning client. Each returns whether it sent the request.
	bool RequestAddAttribute(std::int32_t dataId)
	{
		return CallIfAlive(&PlayerProgression::NetFuncAddAttribute, dataId);
	}
	bool RequestAddSkill(std::int32_t dataId) { return CallIfAlive(&PlayerProgression::NetFuncAddSkill, dataId); }
	bool RequestAddGuildSkill(std::int32_t dataId)
	{
		return CallIfAlive(&PlayerProgression::NetFuncAddGuildSkill, dataId);
	}
	bool RequestUseGuildSkill(std::int32_t dataId)
	{
		return CallIfAlive(&PlayerProgression::NetFuncUseGuildSkill, dataId);
	}
	bool RequestAssignHotkey(const std::string &hotkeyId, HotkeyType type, const std::string &relateId)
	{
		return Call(&PlayerProgression::NetFuncAssignHotkey, hotkeyId, type, relateId);
	}

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncAddAttribute(std::int32_t dataId);
	void NetFuncAddSkill(std::int32_t dataId);
	void NetFuncAddGuildSkill(std::int32_t dataId);
	void NetFuncUseGuildSkill(std::int32_t dataId);
	void NetFuncAssignHotkey(const std::string &hotkeyId, HotkeyType type, const std::string &relateId);
};

}
