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

// What characters and rules ask of the game session that runs on this peer. The session manager fills it in and says so
// with SetCurrent; without a session nobody is online, nobody has a guild and nothing can be summoned.
class ICharacterSession
{
public:
	virtual ~ICharacterSession() = default;

	static ICharacterSession *Current();
	static void SetCurrent(ICharacterSession *session);

	virtual GuildData *TryGetGuild(std::int32_t guildId) = 0;
	virtual bool IsCharacterOnline(std::string_view characterId) = 0;

	// Server: makes a network object of the template, owned by no connection.
	virtual IMonsterCharacterEntity *SpawnMonster(const Ref<IMonsterCharacterEntity> &prefab, Vector3 position,
												  const Quaternion &rotation) = 0;
	virtual IMonsterCharacterEntity *FindMonster(std::uint32_t objectId) = 0;

	// Server: stops the character and sends it to a map, or to an instance of its own of that map.
	virtual void WarpCharacter(WarpPortalType type, IPlayerCharacterEntity &character, const std::string &mapName,
							   Vector3 position)
	{
	}

	// Server: tells the character's player what it was given.
	virtual void SendNotifyRewardItem(ICharacterEntity &character, std::int32_t dataId, std::int16_t amount) = 0;
};

}
