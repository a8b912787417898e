#pragma once

#include "server/mmo/map/GroupReplica.h"
#include "session/social/GuildService.h"

namespace Talvaro::MMO
{

// A map server's guilds: stored in the database and shared with the other map servers. Names are unique. The database
// adds up the experience. SetGuildGold changes this server's copy only; the treasury is written by saves.
class MapGuildService final : public GuildService, public GroupReplica
{
public:
	explicit MapGuildService(MapNetworkManager &owner);

	// These also refuse a player whose own new guild is still being stored.
	bool CanCreateGuild(Player &player, const std::string &guildName) override;
	GuildData *CanAddGuildMember(Player &inviter, Player &accepter) override;

	// The guild's row is stored in the same save as its price.
	void CreateGuild(Player &player, const std::string &guildName) override;
	void IncreaseGuildExp(Player &player, std::int32_t exp) override;

	// A change from another map server.
	void OnUpdateGuild(const UpdateGuildMessage &change);

private:
	class Founding;

	void OnGuildFounded(Player &founder, std::int32_t id, const std::string &guildName);
	Routine IncreaseGuildExpRoutine(std::int32_t id, std::int32_t exp);
	void ApplyProgress(const UpdateGuildMessage &change);
	void StoreSkillLevel(const GuildData &guild, const UpdateGuildMessage &change);
	void Relay(const UpdateGuildMessage &change);

	bool AcceptsName(const std::string &name) const override;
	void OnGuildChanged(const GuildData &guild, const UpdateGuildMessage &change) override;
	void OnMemberChanged(const SocialGroupData &group, const UpdateSocialMemberMessage &change) override;

	SocialGroupData *FindCopy(std::int32_t id) override { return TryGetGuild(id); }
	void RefreshAll() override;
	Task<ReadResult> ReadGroup(std::int32_t id) override;
	void AddCopy(const SocialGroupData &stored) override;
	void RemoveCopy(std::int32_t id) override;
	void ReconcileSettings(SocialGroupData &stored) override;

	std::map<std::int32_t, std::int32_t> unstoredExp; // by guild id: what failed jobs held goes into the next
};

}
