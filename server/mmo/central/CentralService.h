#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "core/util/RateLimiter.h"
#include "engine/core/async/Routine.h"
#include "server/mmo/central/CentralNetworkManager.h"

namespace Talvaro::MMO
{

// A part of the central server that answers clients from the database. It exists while the server runs; its routines
// belong to the manager.
class CentralService
{
public:
	CentralService(const CentralService &) = delete;
	CentralService &operator=(const CentralService &) = delete;

	const Component &RoutineOwner() const { return central; }
	bool IsAsking(ConnectionId connection) const { return openRequests.contains(connection); }

protected:
	// No response if a job failed. The client then gets the code Timeout.
	template <class Response> using Outcome = Task<std::optional<Response>>;

	struct Requester
	{
		ConnectionId connection;
		std::uint16_t responseId;
		std::uint32_t ackId;
	};

	explicit CentralService(CentralNetworkManager &central) : central(central) {}
	~CentralService() = default;

	// Calls `handler(requester, request, rest of the message)` for each well-formed request, which must then be
	// answered with Respond or RespondTimeout.
	template <class Request, class Handler> void Handle(std::uint16_t messageId, Handler handler)
	{
		central.Server()->Handle(
			messageId,
			[this, messageId, handler](ConnectionId sender, NetReader &message)
			{
				const auto header = message.Read<BaseAckMessage>();
				const auto request = message.Read<Request>();
				const Requester requester{sender, static_cast<std::uint16_t>(messageId + 1), header.ackId};
				if (!message.HasFailed() && Admit(requester))
					handler(requester, request, message);
			});
	}
	template <class Response> Routine Respond(Requester requester, Outcome<Response> outcome)
	{
		const std::optional<Response> response = co_await outcome;
		if (!response)
		{
			RespondTimeout(requester);
			co_return;
		}
		Retire(requester);
		if constexpr (std::is_same_v<Response, EmptyMessage>)
			central.Server()->Respond(requester.connection, requester.responseId, requester.ackId,
									  AckResponseCode::Success, *response);
		else
			Answer(*central.Server(), requester.connection, requester.responseId, requester.ackId, *response);
	}
	void RespondTimeout(const Requester &requester);

	BaseDatabase &Database() const { return *central.Database(); }
	// The user who is logged in on this connection, or empty.
	std::string UserOf(ConnectionId connection) const;

	// Counts a new account or character for the connection's address, unless that has made too many lately. Each
	// character brings gold and goods, and accounts cost nothing. Whoever `isWelcome` counts, but is never refused.
	bool AdmitNewcomer(ConnectionId connection, bool isWelcome = false);

	// Held from the search for a name until its row is written. SQLite's unique keys heed letter case and the search
	// doesn't, so the key alone would let "Ann" and "ann" in together.
	class NameClaim
	{
	public:
		NameClaim(CentralService &service, const std::string &name);
		~NameClaim();
		NameClaim(const NameClaim &) = delete;
		NameClaim &operator=(const NameClaim &) = delete;

		bool TryTake();

	private:
		CentralService &service;
		const std::string name;
		bool isTaken = false;
	};

	// In UTF-16 code units, as the limits count.
	static int LengthOf(const std::string &text);
	// No stored name is longer, and a huge search pattern is an error.
	static constexpr int maxSearchedNameLength = 200;

	CentralNetworkManager &central;

private:
	bool Admit(const Requester &requester);
	void Retire(const Requester &requester);

	std::unordered_map<ConnectionId, int> openRequests;
	std::unordered_set<std::string> claimedNames; // lower case
	RateLimiter newcomers;                        // by address
};

}
