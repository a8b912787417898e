#pragma once

#include <cstdint>
#include <string>

#include "character/inventory/DealingCharacterItems.h"
#include "world/dealing/RequestTurns.h"
#include "world/player/PlayerComponent.h"

namespace Talvaro
{

enum class GameMessage : std::uint8_t;

enum class DealingState : std::uint8_t
{
	None = 0,
	Dealing = 1,
	LockDealing = 2, // the offer is final
	ConfirmDealing = 3,
};

// What one player has asked of another.
enum class PartnerRequest : std::uint8_t
{
	Dealing,
	PartyInvitation,
	GuildInvitation,
};

// Trades of items and gold between two players: one asks, the other accepts, both make an offer, lock it and confirm.
// The server then exchanges all of both offers or nothing.
//
// It also keeps the player's one partner link, which trades share with party and guild invitations. Outside a trade
// the link lapses after the game instance's dealingRequestDuration.
class PlayerDealing : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerDealing> &c);

	// --- Server.
	DealingState GetDealingState() const { return dealingState; }
	std::int32_t DealingGold() const { return dealingGold; }
	const DealingCharacterItems &DealingItems() const { return dealingItems; }
	bool IsDealing() const { return dealingState != DealingState::None; }
	bool IsBusy() const { return IsDealing() || DealingCharacter(); }
	// Whether another player may ask or invite this one now: None, or why not. See RequestTurns.
	GameMessage CheckTurn(const BasePlayerCharacterEntity &asker);

	// --- Server: the partner link.
	BasePlayerCharacterEntity *DealingCharacter() const; // null once the link has lapsed or the partner has left
	BasePlayerCharacterEntity *Partner(PartnerRequest kind) const; // null if the link is of another kind
	BasePlayerCharacterEntity *Asker(PartnerRequest kind) const;   // null unless this player may accept that request
	void Ask(BasePlayerCharacterEntity &target, PartnerRequest kind);
	void AcceptRequest(const BasePlayerCharacterEntity &asker);
	void DeclineRequest(PartnerRequest kind, GameMessage notice); // the notice is for both. The link stays.
	void Unlink(PartnerRequest kind); // ends a link of this kind, and the partner's if it points back

	// Owning client: a confirmation was sent and the trade has not ended yet, so the server may already have made the
	// exchange.
	bool IsAwaitingResult() const { return isAwaitingResult; }
	// Owning client: a reward notice that arrives now is a trade's. A host gets it after the trade has ended,
	// since its remote calls run at once while its messages pass through the transport.
	bool IsAwaitingNotices() const;

	// --- Owning client. Each returns whether it sent the request.
	bool RequestSendDealingRequest(ObjectId id) { return Call(&PlayerDealing::NetFuncSendDealingRequest, id); }
	bool RequestAcceptDealingRequest() { return Call(&PlayerDealing::NetFuncAcceptDealingRequest); }
	bool RequestDeclineDealingRequest() { return Call(&PlayerDealing::NetFuncDeclineDealingRequest); }
	bool RequestSetDealingItem(std::int16_t itemIndex, std::int16_t amount)
	{
		return Call(&PlayerDealing::NetFuncSetDealingItem, itemIndex, amount);
	}
	bool RequestSetDealingGold(std::int32_t gold) { return Call(&PlayerDealing::NetFuncSetDealingGold, gold); }
	bool RequestLockDealing() { return Call(&PlayerDealing::NetFuncLockDealing); }
	bool RequestConfirmDealing();
	bool RequestCancelDealing() { return Call(&PlayerDealing::NetFuncCancelDealing); }

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestReceiveDealingRequest(ObjectId id) { return Call(&PlayerDealing::NetFuncReceiveDealingRequest, id); }
	bool RequestAcceptedDealingRequest(ObjectId id) { return Call(&PlayerDealing::NetFuncAcceptedDealingRequest, id); }
	bool RequestUpdateDealingState(DealingState state)
	{
		return Call(&PlayerDealing::NetFuncUpdateDealingState, state);
	}
	bool RequestUpdateAnotherDealingState(DealingState state)
	{
		return Call(&PlayerDealing::NetFuncUpdateAnotherDealingState, state);
	}
	bool RequestUpdateDealingGold(std::int32_t gold) { return Call(&PlayerDealing::NetFuncUpdateDealingGold, gold); }
	bool RequestUpdateAnotherDealingGold(std::int32_t gold)
	{
		return Call(&PlayerDealing::NetFuncUpdateAnotherDealingGold, gold);
	}
	bool RequestUpdateDealingItems(const DealingCharacterItems &items)
	{
		return Call(&PlayerDealing::NetFuncUpdateDealingItems, items);
	}
	bool RequestUpdateAnotherDealingItems(const DealingCharacterItems &items)
	{
		return Call(&PlayerDealing::NetFuncUpdateAnotherDealingItems, items);
	}

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncReceiveDealingRequest(ObjectId objectId);
	void NetFuncAcceptedDealingRequest(ObjectId objectId);
	void NetFuncUpdateDealingState(DealingState state);
	void NetFuncUpdateAnotherDealingState(DealingState state);
	void NetFuncUpdateDealingGold(std::int32_t gold);
	void NetFuncUpdateAnotherDealingGold(std::int32_t gold);
	void NetFuncUpdateDealingItems(const DealingCharacterItems &items);
	void NetFuncUpdateAnotherDealingItems(const DealingCharacterItems &items);
	void NetFuncSendDealingRequest(ObjectId objectId);
	void NetFuncAcceptDealingRequest();
	void NetFuncDeclineDealingRequest();
	void NetFuncSetDealingItem(std::int16_t itemIndex, std::int16_t amount); // amount 0 withdraws the item
	void NetFuncSetDealingGold(std::int32_t gold);
	void NetFuncLockDealing();
	void NetFuncConfirmDealing();
	void NetFuncCancelDealing();

private:
	struct PartnerLink
	{
		Ref<BasePlayerCharacterEntity> partner;
		PartnerRequest kind = PartnerRequest::Dealing;
		bool isAsked = false; // by the partner, who waits for an answer
		double endTime = 0.0; // when it lapses, or has ended (unscaled); a trade has no limit
	};

	PlayerDealing *MutualPartner(PartnerRequest kind) const; // the partner, if their link points back
	void ClearLink();
	bool IsWithinReach(const BasePlayerCharacterEntity &other) const;
	bool CanChangeOffer() const; // tells the player if not

	// These tell both clients.
	void SetDealingState(DealingState state);
	void SetDealingGold(std::int32_t gold);

	void ClearDealingData();
	void StartDealing(const BasePlayerCharacterEntity &partner);
	void FinishDealing(PlayerDealing &partner);
	void NotifyReceived(const PlayerDealing &giver) const;
	void StopDealing();

	// Server.
	PartnerLink link;
	RequestTurns turns; // of those who ask this player
	DealingState dealingState = DealingState::None;
	std::int32_t dealingGold = 0;
	DealingCharacterItems dealingItems;

	// Owning client.
	bool isAwaitingResult = false;
	double noticesEndTime = 0.0; // unscaled
};

}
