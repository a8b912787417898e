/*
 * Admits clients' requests and holds the limits that the services built on it share. A request
 * that passes Admit stays in openRequests until Respond or RespondTimeout retires it, so it must
 * end in exactly one of them. Name claims keep two routines that interleave at their awaits from
 * taking the same name.
 */
#include "server/mmo/central/CentralService.h"

#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"

namespace Talvaro::MMO
{

namespace
{

// Per connection. It bounds the jobs that a client can queue.
constexpr int maxOpenRequests = 4;

constexpr double secondsPerNewcomer = 3600.0;
}

void CentralService::RespondTimeout(const Requester &requester)
{
	Retire(requester);
	central.Server()->Respond(requester.connection, requester.responseId, requester.ackId, AckResponseCode::Timeout,
							  EmptyMessage{});
}

std::string CentralService::UserOf(ConnectionId connection) const
{
	const auto session = central.userPeers.find(connection);
	return session == central.userPeers.end() ? std::string() : session->second.userId;
}

bool CentralService::AdmitNewcomer(ConnectionId connection, bool isWelcome)
{
	if (central.maxNewcomers <= 0)
		return true;
	const std::string address = central.Server()->AddressOf(connection);
	if (address.empty()) // they have left, so nobody could be held to the limit
		return isWelcome;
	// Take comes first in the condition so that a welcome newcomer is counted too. With
	// maxNewcomers at 3, one costs 3600 and the limit is 10800.
	if (newcomers.Take(address, secondsPerNewcomer, central.maxNewcomers * secondsPerNewcomer,
					   central.App().clock.UnscaledTime()) ||
		isWelcome)
		return true;
	LogWarning("[CentralNetworkManager] No more newcomers from {} for now", address);
	return false;
}

CentralService::NameClaim::NameClaim(CentralService &service, const std::string &name)
	: service(service), name(ToLower(name))
{
}

CentralService::NameClaim::~NameClaim()
{
	if (isTaken)
		service.claimedNames.erase(name);
}

bool CentralService::NameClaim::TryTake()
{
	// Not to be repeated after a success: the insert would fail, clear isTaken, and the destructor
	// would leave the name claimed.
	isTaken = service.claimedNames.insert(name).second;
	return isTaken;
}

int CentralService::LengthOf(const std::string &text)
{
	return static_cast<int>(ToUtf16(text).size());
}

bool CentralService::Admit(const Requester &requester)
{
	// A refused request is counted too, because RespondTimeout lowers the count again: a fifth
	// takes it from 4 to 5 and back.
	if (++openRequests[requester.connection] <= maxOpenRequests && central.Database())
		return true;
	RespondTimeout(requester);
	return false;
}

void CentralService::Retire(const Requester &requester)
{
	if (--openRequests[requester.connection] == 0)
		openRequests.erase(requester.connection);
}

}
