/*
 * Answers logged-in users' requests for their characters, with coroutines that wait for database
 * jobs. Each handler notes the user at its start and compares again after waiting, since the
 * connection may have logged out or changed user meanwhile. An empty outcome means that a job
 * failed or a deletion ran out of attempts, and reaches the client as Timeout. Creation holds
 * claims on the account and the name until it ends, while selection ends with the address of the
 * server that runs the character's map.
 */
#include "server/mmo/central/CharacterService.h"

#include <algorithm>
#include <vector>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "core/util/GenericUtils.h"
#include "core/util/Names.h"
#include "server/database/jobs/DatabaseJobs.h"

namespace Talvaro::MMO
{

namespace
{

// How long a deletion waits for a map server to return the account, which it does after the last save.
constexpr int deleteAttempts = 100;
// With 100 attempts this makes about 20 seconds of waiting, plus the time that the jobs take.
constexpr Milliseconds deleteRetryDelay{200};
constexpr CharacterReadFlags noLists{false, false, false, false, false, false, false, false, false, false};

bool IsKnownClassAndModel(std::int32_t dataId, std::int32_t entityId)
{
	// The model's id is looked up as unsigned, so -1 is searched for as 4294967295.
	return GameInstance::PlayerCharacters().Contains(dataId) &&
		   GameInstance::PlayerCharacterEntities().Contains(static_cast<std::uint32_t>(entityId));
}

bool NamesKnownData(const RequestCreateCharacterMessage &request)
{
	// A game without factions accepts whatever faction id the request has.
	return IsKnownClassAndModel(request.dataId, request.entityId) &&
		   (GameInstance::Factions().Count() == 0 || GameInstance::Factions().Contains(request.factionId));
}

// Counts as the character list does, which hides characters whose class or model is gone.
bool HasRoomForCharacter(const std::vector<Shared<PlayerCharacterData>> &characters)
{
	const int limit = GameInstance::Singleton()->maxCharacterSaves;
	const auto isListed = [](const auto &character)
	{ return IsKnownClassAndModel(character->dataId, character->entityId); };
	// A limit of 0 means no limit. With a limit of 5 and five stored characters, one of them of a
	// removed class, the count is 4 and there is room.
	return limit == 0 || std::ranges::count_if(characters, isListed) < limit;
}
}

CharacterService::CharacterService(CentralNetworkManager &central) : CentralService(central)
{
	Handle<RequestCharactersMessage>(MMOMessageTypes::RequestCharacters,
									 [this](const Requester &from, const auto &, NetReader &)
									 { Respond(from, HandleRequestCharacters(from.connection)); });
	// The handler goes on after this callback has returned, so it takes the request by value and
	// an owning copy of the unread rest, which holds the look.
	Handle<RequestCreateCharacterMessage>(
		MMOMessageTypes::RequestCreateCharacter, [this](const Requester &from, const auto &request, NetReader &extra)
		{ Respond(from, HandleRequestCreateCharacter(from.connection, request, extra.OwningCopy())); });
	Handle<RequestDeleteCharacterMessage>(
		MMOMessageTypes::RequestDeleteCharacter, [this](const Requester &from, const auto &request, NetReader &)
		{ Respond(from, HandleRequestDeleteCharacter(from.connection, request.characterId)); });
	Handle<RequestSelectCharacterMessage>(
		MMOMessageTypes::RequestSelectCharacter, [this](const Requester &from, const auto &request, NetReader &)
		{ Respond(from, HandleRequestSelectCharacter(from.connection, request.characterId)); });
}

auto CharacterService::HandleRequestCharacters(ConnectionId connection) -> Outcome<ResponseCharactersMessage>
{
	using Response = ResponseCharactersMessage;
	const std::string userId = UserOf(connection);
	if (userId.empty())
		co_return Response{Response::Error::NotLoggedin};
	auto characters = co_await ReadCharactersJob(Database(), userId);
	if (UserOf(connection) != userId)
		co_return Response{Response::Error::NotLoggedin};
	if (!characters)
		co_return std::nullopt;
	co_return Response{Response::Error::None, std::move(*characters)};
}

auto CharacterService::HandleRequestCreateCharacter(ConnectionId connection, RequestCreateCharacterMessage request,
													NetReader extra) -> Outcome<ResponseCreateCharacterMessage>
{
	using Response = ResponseCreateCharacterMessage;
	const std::string userId = UserOf(connection);
	const int length = LengthOf(request.characterName);

	// The search reads the whole table, so those who are not logged in get one at a time between them.
	if (userId.empty() && isSearchingForStranger)
		co_return Response{Response::Error::NotLoggedin};

	// An account creates one character at a time, so that its count holds. No valid name has a line break.
	NameClaim accountClaim(*this, "\n" + userId), claim(*this, request.characterName);
	// Tried again each frame until the account's other creation ends. The account's claim comes
	// before the name's in every creation, so whoever holds a name no longer waits for a claim,
	// and two requests can't block each other. Both claims are released on whichever return is
	// taken.
	while (!userId.empty() && !accountClaim.TryTake())
		co_await NextFrame{};
	const bool isPlainName = length <= maxSearchedNameLength && IsPlainName(request.characterName);
	// A name that isn't plain is neither claimed nor searched for. Its refusal comes further down,
	// after the checks of login and length.
	while (!userId.empty() && isPlainName && !claim.TryTake())
		co_await NextFrame{};
	if (isPlainName)
	{
		const FindCharacterNameJob search(Database(), request.characterName);
		// This and the line after the search change the flag for strangers only. For them it
		// becomes true and then false; for a logged-in user, "or false" and "and true" leave it as
		// another request set it.
		isSearchingForStranger |= userId.empty();
		const bool isTaken = co_await search > 0;
		isSearchingForStranger &= !userId.empty();
		if (isTaken)
			co_return Response{Response::Error::CharacterNameAlreadyExisted};
		if (search.IsError())
			co_return std::nullopt;
	}
	// Comes after the search, so a taken name is reported as such even to those who are not logged
	// in.
	if (userId.empty() || UserOf(connection) != userId)
		co_return Response{Response::Error::NotLoggedin};
	// Even with a minimum of 0, an empty name is too short.
	if (length < std::max(central.minCharacterNameLength, 1))
		co_return Response{Response::Error::TooShortCharacterName};
	// The search limit holds even if the configured maximum is higher: with 300 set, a name of 201
	// units is refused.
	if (length > std::min(central.maxCharacterNameLength, maxSearchedNameLength))
		co_return Response{Response::Error::TooLongCharacterName};
	if (!isPlainName || !NamesKnownData(request))
		co_return Response{Response::Error::InvalidData};

	// Read while the account's claim is held, so no other creation for this account can add a
	// character between the count and the insert.
	const auto characters = co_await ReadCharactersJob(Database(), userId);
	if (UserOf(connection) != userId)
		co_return Response{Response::Error::NotLoggedin};
	if (!characters)
		co_return std::nullopt;
	if (!HasRoomForCharacter(*characters))
		co_return Response{Response::Error::InvalidData};

	// The order matters: the hook compares the chosen look with the equip items, so the class's
	// data must be filled in before it runs.
	PlayerCharacterData character;
	character.id = GenericUtils::GetUniqueId();
	SetNewPlayerCharacterData(character, request.characterName, request.dataId, request.entityId);
	character.factionId = request.factionId;
	CentralNetworkManager::deserializeCreateCharacterExtraHook(central, character, extra);
	if (extra.HasFailed())
		co_return Response{Response::Error::InvalidData};
	// An account's first character counts too, but whoever was let in to register is also let in to play.
	const bool isFirst = characters->empty() && !usersWhoDeleted.contains(userId);
	// The last check before the write, so a request refused for its name, data or look uses up
	// none of the address's allowance.
	if (!AdmitNewcomer(connection, isFirst))
		co_return Response{Response::Error::TooManyNewcomers};

	const CreateCharacterJob creation(Database(), userId, character);
	co_await creation;
	if (!creation.IsError())
		co_return Response{};
	// The database's unique keys can still refuse what the search let through. That is an answer
	// for the player, not a failed job.
	if (creation.ErrorKind() == DatabaseError::Kind::Duplicate)
		co_return Response{Response::Error::CharacterNameAlreadyExisted};
	co_return std::nullopt;
}

auto CharacterService::HandleRequestDeleteCharacter(ConnectionId connection, std::string characterId)
	-> Outcome<ResponseDeleteCharacterMessage>
{
	using Response = ResponseDeleteCharacterMessage;
	const std::string userId = UserOf(connection);
	if (!userId.empty())
	{
		// The read is by user and character id, so null without an error means that this user has
		// no such character.
		const ReadCharacterJob read(Database(), userId, characterId, noLists);
		const bool isOwn = co_await read != nullptr;
		if (read.IsError())
			co_return std::nullopt;
		if (!isOwn)
			co_return Response{Response::Error::InvalidCharacterData};
		// Noted before the deletion is tried. Otherwise a user could delete their only character
		// and have the next one pass as a first, which is never refused.
		usersWhoDeleted.insert(userId);
	}
	for (int attempt = 0; attempt < deleteAttempts; ++attempt)
	{
		// Checked on each attempt, because the user may log out during the delay. It also answers
		// those who were not logged in to begin with.
		if (userId.empty() || UserOf(connection) != userId)
			co_return Response{Response::Error::NotLoggedin};
		const DeleteUnownedCharacterJob deletion(Database(), userId, characterId);
		// No groups and no error means that the character can't be deleted yet, so the loop waits
		// and tries again. An error ends it at once.
		if (const auto groups = co_await deletion)
		{
			central.RemoveFromGroups(characterId, *groups);
			co_return Response{};
		}
		if (deletion.IsError())
			break;
		co_await deleteRetryDelay;
	}
	co_return std::nullopt;
}

auto CharacterService::HandleRequestSelectCharacter(ConnectionId connection, std::string characterId)
	-> Outcome<ResponseSelectCharacterMessage>
{
	using Response = ResponseSelectCharacterMessage;
	const std::string userId = UserOf(connection);
	if (userId.empty())
		co_return Response{Response::Error::NotLoggedin};
	const ReadCharacterJob read(Database(), userId, characterId, noLists);
	const Shared<PlayerCharacterData> character = co_await read;
	if (UserOf(connection) != userId)
		co_return Response{Response::Error::NotLoggedin};
	if (read.IsError())
		co_return std::nullopt;
	if (!character)
		co_return Response{Response::Error::InvalidCharacterData};

	EnsureKnownMap(*character);
	const auto map = central.mapServerPeersBySceneName.find(character->currentMapName);
	if (map == central.mapServerPeersBySceneName.end())
	{
		// The insert succeeds only the first time, so a missing map is logged once, however many
		// players try. Once a selection finds the map running, its id is erased and a later outage
		// is logged again.
		if (missedMapIds.insert(character->currentMapName).second)
			LogWarning("[CentralNetworkManager] No server runs the map {}: players who are there can't enter",
					   character->currentMapName);
		co_return Response{Response::Error::MapNotReady};
	}
	missedMapIds.erase(character->currentMapName);
	co_return Response{Response::Error::None, map->second.extra, map->second.networkAddress, map->second.networkPort};
}

}
