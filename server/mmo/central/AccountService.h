#pragma once

#include <list>
#include <string>

#include "server/mmo/central/CentralService.h"
#include "server/mmo/central/PasswordQueue.h"

namespace Talvaro::MMO
{

// The central server's accounts: registration, login, logout and access tokens. A token is what a client shows to a map
// server, and to the central server again when it comes back. Each login or return issues a new one.
class AccountService final : public CentralService
{
public:
	explicit AccountService(CentralNetworkManager &central);

private:
	// A token that is being looked up.
	struct TokenCheck
	{
		std::string userId;
		bool isOutdated = false; // the account got another token meanwhile
	};

	template <class Request, class Response>
	void HandleWithPassword(std::uint16_t messageId,
							Outcome<Response> (AccountService::*handler)(ConnectionId, Request));

	Outcome<ResponseUserLoginMessage> HandleRequestUserLogin(ConnectionId connection, RequestUserLoginMessage request);
	Outcome<ResponseUserRegisterMessage> HandleRequestUserRegister(ConnectionId connection,
																   RequestUserRegisterMessage request);
	Outcome<EmptyMessage> HandleRequestUserLogout(ConnectionId connection);
	Outcome<ResponseValidateAccessTokenMessage>
	HandleRequestValidateAccessToken(ConnectionId connection, RequestValidateAccessTokenMessage request);

	// Replaces the sessions of both the connection and the user. Returns the new token, or an empty string if no
	// session came of it.
	Task<std::string> BeginSession(ConnectionId connection, std::string userId);
	Task<bool> StoreToken(std::string userId, std::string accessToken);

	PasswordQueue passwords;
	std::list<TokenCheck> tokenChecks;
};

}
