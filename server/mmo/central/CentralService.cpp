#include "server/mmo/central/CentralService.h"

#include "engine/core/text/Text.h"

namespace Talvaro::MMO
{

namespace
{

// Per connection. It bounds the jobs that a client can queue.
constexpr int maxOpenRequests = 4;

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
	isTaken = service.claimedNames.insert(name).second;
	return isTaken;
}

int CentralService::LengthOf(const std::string &text)
{
	return static_cast<int>(ToUtf16(text).size());
}

bool CentralService::Admit(const Requester &requester)
{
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
