/*
 * Answers account requests with coroutines that wait for database jobs without blocking the
 * server. Login and registration pass through the password queue first, while logout and token
 * checks start at once. Both ways of getting a session end in BeginSession, which records it in
 * the manager's two user maps and then stores its token through StoreToken. Since other requests
 * run during each wait, state is recorded before the wait and tested again after it.
 */
#include "server/mmo/central/AccountService.h"

#include <algorithm>

#include "engine/core/math/Random.h"
#include "engine/platform/Digest.h"
#include "server/database/jobs/DatabaseJobs.h"

namespace Talvaro::MMO
{

namespace
{

// Anybody may ask, and a job outlives its connection: these bound what waits for a slow database.
constexpr std::size_t maxTokenChecks = 8192;
// Together the limits keep the text of waiting checks to 8192 x 2 x 128 bytes, or 2 MB for each
// copy held.
constexpr std::size_t maxCredentialSize = 128; // bytes of a user id or a token

// 16 random bytes in Base64, letters and digits only.
std::string MakeAccessToken()
{
	std::string bytes(16, '\0');
	SecureRandomBytes(bytes.data(), bytes.size());
	std::string token = ToBase64(bytes);
	// 16 bytes encode to 24 characters that end in "==", so at most 22 remain, and one fewer for
	// each '/' or '+' dropped.
	std::erase_if(token, [](char c) { return c == '/' || c == '+' || c == '='; });
	return token;
}

}

template <class Request, class Response>
void AccountService::HandleWithPassword(std::uint16_t messageId,
										Outcome<Response> (AccountService::*handler)(ConnectionId, Request))
{
	Handle<Request>(messageId,
					[this, handler](const Requester &from, const Request &request, NetReader &)
					{
						// Both callbacks copy the requester and the request, because the
						// references end with this handler while the queue may call later.
						passwords.Add(
							from.connection,
							[=, this] { return Respond(from, (this->*handler)(from.connection, request)); },
							[=, this] { RespondTimeout(from); });
					});
}

AccountService::AccountService(CentralNetworkManager &central) : CentralService(central), passwords(central)
{
	HandleWithPassword(MMOMessageTypes::RequestUserLogin, &AccountService::HandleRequestUserLogin);
	HandleWithPassword(MMOMessageTypes::RequestUserRegister, &AccountService::HandleRequestUserRegister);
	Handle<EmptyMessage>(MMOMessageTypes::RequestUserLogout, [this](const Requester &from, EmptyMessage, NetReader &)
						 { Respond(from, HandleRequestUserLogout(from.connection)); });
	Handle<RequestValidateAccessTokenMessage>(
		MMOMessageTypes::RequestValidateAccessToken, [this](const Requester &from, const auto &request, NetReader &)
		{ Respond(from, HandleRequestValidateAccessToken(from.connection, request)); });
}

// The parameters are values because the coroutine still needs them after its waits.
auto AccountService::HandleRequestUserLogin(ConnectionId connection, RequestUserLoginMessage request)
	-> Outcome<ResponseUserLoginMessage>
{
	using Response = ResponseUserLoginMessage;
	const ValidateUserLoginJob check(Database(), request.username, request.password);
	const std::string userId = co_await check;
	// Tested before the empty id, so that a database failure is not reported as a wrong password.
	if (check.IsError())
		co_return std::nullopt;
	if (userId.empty())
		co_return Response{Response::Error::InvalidUsernameOrPassword};
	// The same connection may log in again, but a user with a session on another connection or
	// present on a map server is refused.
	const bool isLoggedInElsewhere = central.userPeersByUserId.contains(userId) && UserOf(connection) != userId;
	if (isLoggedInElsewhere || central.MapContainsUser(userId))
		co_return Response{Response::Error::AlreadyLogin};

	const std::string token = co_await BeginSession(connection, userId);
	if (token.empty())
		co_return std::nullopt;
	co_return Response{Response::Error::None, userId, token};
}

auto AccountService::HandleRequestUserRegister(ConnectionId connection, RequestUserRegisterMessage request)
	-> Outcome<ResponseUserRegisterMessage>
{
	using Response = ResponseUserRegisterMessage;
	const int length = LengthOf(request.username);
	if (length > maxSearchedNameLength)
		co_return Response{Response::Error::TooLongUsername};

	// Held until the coroutine ends, so it spans both the search and the creation. A request that
	// cannot take the name tries again each frame.
	NameClaim claim(*this, request.username);
	while (!claim.TryTake())
		co_await NextFrame{};
	const FindUsernameJob search(Database(), request.username);
	if (co_await search > 0)
		co_return Response{Response::Error::UsernameAlreadyExisted};
	if (search.IsError())
		co_return std::nullopt;
	// A configured minimum of 0 still counts as 1, so an empty name is refused.
	if (length < std::max(central.minUsernameLength, 1))
		co_return Response{Response::Error::TooShortUsername};
	if (length > central.maxUsernameLength)
		co_return Response{Response::Error::TooLongUsername};
	if (LengthOf(request.password) < std::max(central.minPasswordLength, 1))
		co_return Response{Response::Error::TooShortPassword};
	if (!AdmitNewcomer(connection))
		co_return Response{Response::Error::TooManyNewcomers};

	const CreateUserLoginJob creation(Database(), request.username, request.password);
	co_await creation;
	if (!creation.IsError())
		co_return Response{};
	// The search found the name free, but the insert can still collide with a row written since.
	if (creation.ErrorKind() == DatabaseError::Kind::Duplicate)
		co_return Response{Response::Error::UsernameAlreadyExisted};
	co_return std::nullopt;
}

auto AccountService::HandleRequestUserLogout(ConnectionId connection) -> Outcome<EmptyMessage>
{
	const std::string userId = UserOf(connection);
	// Logging out without a session succeeds, so a repeated request does no harm.
	if (userId.empty())
		co_return EmptyMessage{};
	central.RemoveUserPeer(connection);
	if (!co_await StoreToken(userId, {}))
		co_return std::nullopt;
	co_return EmptyMessage{};
}

auto AccountService::HandleRequestValidateAccessToken(ConnectionId connection,
													  RequestValidateAccessTokenMessage request)
	-> Outcome<ResponseValidateAccessTokenMessage>
{
	using Response = ResponseValidateAccessTokenMessage;
	if (request.userId.size() > maxCredentialSize || request.accessToken.size() > maxCredentialSize)
		co_return Response{Response::Error::InvalidAccessToken};
	if (tokenChecks.size() >= maxTokenChecks)
		co_return std::nullopt;

	// A list keeps this iterator valid while other checks come and go during the wait.
	const auto entry = tokenChecks.insert(tokenChecks.end(), TokenCheck{request.userId});
	const ValidateAccessTokenJob check(Database(), request.userId, request.accessToken);
	// The flag is read after the wait. If two checks of one token overlap, the first to finish
	// gets a session, and its StoreToken marks the other outdated.
	const bool isValid = co_await check && !entry->isOutdated;
	tokenChecks.erase(entry);
	if (check.IsError())
		co_return std::nullopt;
	if (!isValid)
		co_return Response{Response::Error::InvalidAccessToken};

	const std::string token = co_await BeginSession(connection, request.userId);
	if (token.empty())
		co_return std::nullopt;
	co_return Response{Response::Error::None, request.userId, token};
}

Task<std::string> AccountService::BeginSession(ConnectionId connection, std::string userId)
{
	// Nothing would ever end the session of a connection that is gone.
	if (!central.Server()->IsConnected(connection))
		co_return std::string();
	central.RemoveUserPeer(connection);
	if (const auto earlier = central.userPeersByUserId.find(userId); earlier != central.userPeersByUserId.end())
		central.RemoveUserPeer(earlier->second.connectionId);

	// Recorded before the wait, so that a second login meanwhile is refused.
	const CentralUserPeerInfo session{connection, userId, MakeAccessToken()};
	central.userPeers[connection] = central.userPeersByUserId[userId] = session;
	const bool isStored = co_await StoreToken(userId, session.accessToken);

	// The session may have been removed or replaced during the wait. Comparing tokens also detects
	// a newer session on the same connection, which must be left alone.
	const auto current = central.userPeers.find(connection);
	if (current == central.userPeers.end() || current->second.accessToken != session.accessToken)
		co_return std::string();
	if (isStored)
		co_return session.accessToken;
	// Without a stored token the client could not come back, so the session is withdrawn.
	central.RemoveUserPeer(connection);
	co_return std::string();
}

Task<bool> AccountService::StoreToken(std::string userId, std::string accessToken)
{
	// Done before the update starts, since a look-up under way may still match the old token.
	// Logout passes an empty token and so outdates checks as well.
	for (TokenCheck &check : tokenChecks)
		check.isOutdated |= check.userId == userId;
	const UpdateAccessTokenJob update(Database(), userId, accessToken);
	co_await update;
	co_return !update.IsError();
}

}
