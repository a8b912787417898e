#pragma once

#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;
class NetReader;

// Which characters are online. The server stamps its players once a second and refreshes their parties and guilds; a
// client asks about one character at a time and is answered only if it is online.
class OnlineStatus
{
public:
	// Seconds of real time.
	static constexpr double UPDATE_ONLINE_CHARACTER_DURATION = 1.0;
	static constexpr double OnlineWindow = 2.0;    // how long a stamp counts
	static constexpr double RequestInterval = 1.5; // between a client's requests for one character

	explicit OnlineStatus(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~OnlineStatus() = default;

	bool IsCharacterOnline(std::string_view characterId) const;
	// Notes here that the character is online now, and sends nothing: it is what a peer does when it is notified.
	void NotifyOnlineCharacter(const std::string &characterId);
	// Client. Throttled, so it may be called every frame.
	void RequestOnlineCharacter(const std::string &characterId);

	void Update(); // every frame
	void Clear() { lastCharacterOnlineTimes.clear(); }

	virtual void HandleRequestOnlineCharacter(ConnectionId sender, NetReader &message);
	virtual void HandleNotifyOnlineCharacterAtClient(ConnectionId sender, NetReader &message);

protected:
	virtual void UpdateOnlineCharacters();
	virtual void UpdateOnlineCharacter(BasePlayerCharacterEntity &player);

	BaseGameNetworkManager &manager;

private:
	struct NotifyOnlineCharacterTime
	{
		// Never, rather than 0: in the first seconds of a process, 0 would count as just now.
		double lastNotifyTime = -std::numeric_limits<double>::infinity();
		double lastRequestTime = -std::numeric_limits<double>::infinity();
	};
	struct IdHash : std::hash<std::string_view>
	{
		using is_transparent = void;
	};

	double Now() const;

	std::unordered_map<std::string, NotifyOnlineCharacterTime, IdHash, std::equal_to<>> lastCharacterOnlineTimes;
	double lastUpdateOnlineCharacterTime = 0.0;
};

}
