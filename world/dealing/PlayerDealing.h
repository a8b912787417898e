#pragma once

#include <cstdint>

#include "character/inventory/DealingCharacterItems.h"
#include "world/player/PlayerComponent.h"

namespace Talvaro
{

enum class DealingState : std::uint8_t
{
	None = 0,
	Dealing = 1,
	LockDealing = 2, // the offer is final
	ConfirmDealing = 3,
};

// Trades of items and gold between two players.
class PlayerDealing : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerDealing> &c);

	DealingState dealingState = DealingState::None; // server

	// --- Owning client. Each returns whether it sent the request.
	bool RequestSendDealingRequest(ObjectId objectId);
	bool RequestAcceptDealingRequest();
	bool RequestDeclineDealingRequest();
	bool RequestSetDealingItem(std::int16_t itemIndex, std::int16_t amount);
	bool RequestSetDealingGold(std::int32_t gold);
	bool RequestLockDealing();
	bool RequestConfirmDealing();
	bool RequestCancelDealing();

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestReceiveDealingRequest(ObjectId objectId);
	bool RequestAcceptedDealingRequest(ObjectId objectId);
	bool RequestUpdateDealingState(DealingState state);
	bool RequestUpdateAnotherDealingState(DealingState state);
	bool RequestUpdateDealingGold(std::int32_t gold);
	bool RequestUpdateAnotherDealingGold(std::int32_t gold);
	bool RequestUpdateDealingItems(const DealingCharacterItems &items);
	bool RequestUpdateAnotherDealingItems(const DealingCharacterItems &items);

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncReceiveDealingRequest(ObjectId objectId);
	void NetFuncAcceptedDealingRequest(ObjectId objectId);
	void NetFuncUpdateDealingState(DealingState state);
	void NetFuncUpdateAnotherDealingState(DealingState state);
	void NetFuncUpdateDealingGold(std::int32_t gold);
	void NetFuncUpdateAnotherDealingGold(std::int32_t gold);
	void NetFuncUpdateDealingItems(const DealingCharacterItems &items);
	void NetFuncUpdateAnotherDealingItems(const DealingCharacterItems &items);
	// TODO: these server handlers are not implemented yet.
	void NetFuncSendDealingRequest(ObjectId objectId) {}
	void NetFuncAcceptDealingRequest() {}
	void NetFuncDeclineDealingRequest() {}
	void NetFuncSetDealingItem(std::int16_t itemIndex, std::int16_t amount) {}
	void NetFuncSetDealingGold(std::int32_t gold) {}
	void NetFuncLockDealing() {}
	void NetFuncConfirmDealing() {}
	void NetFuncCancelDealing() {}
};

}
