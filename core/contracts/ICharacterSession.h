#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class GuildData;
class ICharacterEntity;
class IMonsterCharacterEntity;
class IPlayerCharacterEntity;
enum class WarpPortalType : std::uint8_t;

// What rules and characters need from this peer's game session. The session manager implements it and registers itself
// with SetCurrent. Without a session there are no online players, guilds or summons.
class ICharacterSession
{
public:
	virtual ~ICharacterSession() = default;

	static ICharacterSession *Current();
	static void SetCurrent(ICharacterSession *session);

	virtual GuildData *TryGetGuild(std::int32_t guildId) = 0;
	virtual bool IsCharacterOnline(std::string_view characterId) = 0;

	// Server: spawns the template as a network object without an owning connection.
	virtual IMonsterCharacterEntity *SpawnMonster(const Ref<IMonsterCharacterEntity> &prefab, Vector3 position,
												  const Quaternion &rotation) = 0;
	virtual IMonsterCharacterEntity *FindMonster(std::uint32_t objectId) = 0;

	// Server: stops the character and warps it to a map, or to a new instance of that map.
	virtual void WarpCharacter(WarpPortalType type, IPlayerCharacterEntity &character, const std::string &mapName,
							   Vector3 position) = 0;

	// Server: notifies the owning player of a received item.
	virtual void SendNotifyRewardItem(ICharacterEntity &character, std::int32_t dataId, std::int16_t amount) = 0;
};

}
