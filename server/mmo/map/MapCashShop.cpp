/*
 * Answers balance queries through a database job and carries out purchases as save operations. A
 * sale queues a Purchase with the saver: Begin notes whether the rewards fit, Write takes the cash
 * and settles the outcome, and Finish sends the response. The steps pass their results on through
 * the object's fields.
 */
#include "server/mmo/map/MapCashShop.h"

#include <chrono>
#include <limits>

#include "core/game/GameInstance.h"
#include "core/items/CashShopItem.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/MapSaver.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

using Clock = std::chrono::steady_clock;

// Less than the 30 s after which the buyer is told that the server doesn't answer, and may buy again.
constexpr std::chrono::seconds maxPurchaseTime{25};

}

class MapCashShop::Purchase final : public SaveOperation
{
public:
	Purchase(MapCashShop &shop, Request request, BasePlayerCharacterEntity &buyer, const CashShopItem &bundle)
		: SaveOperation(&buyer), shop(shop), request(request), bundle(bundle), userId(buyer.userId),
		  price(bundle.sellPrice)
	{
	}

	// Passing the largest int32 as the cash leaves only the other conditions to decide canCarry.
	bool Begin() override
	{
		// Only the transaction knows the cash, and a lack of it is the first thing to tell.
		canCarry = CheckPurchase(*GetPlayer(), std::numeric_limits<std::int32_t>::max(), &bundle) == BuyError::None;
		// True even if the rewards don't fit: Write reports that, once it has checked the cash.
		return true;
	}

	void PayOut(IPlayerCharacterData &character) override { GiveRewards(character, bundle); }

	bool Write(BaseDatabase &database) override
	{
		const BalanceChange cash = database.DecreaseCash(userId, price); // may wait for another writer
		balance = cash.balance;
		// The clock is read after DecreaseCash, so a wait for another writer counts: 26 s after
		// the start gives NotAvailable, 24 s goes through. All refusals but the first come when
		// the cash is already taken, and rely on the false result to undo that.
		refusal = !cash.isApplied                          ? BuyError::NotEnoughCash
				  : !canCarry                              ? BuyError::CannotCarryAllRewards
				  : Clock::now() > start + maxPurchaseTime ? BuyError::NotAvailable
														   : BuyError::None;
		return refusal == BuyError::None;
	}

	void Finish(SaveResult result) override
	{
		if (result == SaveResult::Applied)
		{
			// The buyer may have left by now; the response goes to the request either way.
			if (Player *buyer = GetPlayer())
				shop.map.Saves().SetUserCash(*buyer, balance);
			shop.RespondBuy(request, {BuyError::None, bundle.DataId(), balance});
		}
		else if (result == SaveResult::Refused)
			shop.RespondBuy(request, {refusal});
		else
			shop.RespondBuy(request, {BuyError::NotAvailable});
	}

private:
	MapCashShop &shop;
	const Request request;
	const CashShopItem &bundle;
	// Copied up front, so that Write doesn't need the player entity.
	const std::string userId;
	const std::int32_t price;
	// Runs from the construction in Sell, so time spent in the saver's queue counts too.
	const Clock::time_point start = Clock::now();
	bool canCarry = false;

	// Written by the transaction.
	BuyError refusal = BuyError::None;
	std::int32_t balance = 0;
};

MapCashShop::MapCashShop(MapNetworkManager &owner) : CashShop(owner), map(owner) {}

const Component &MapCashShop::RoutineOwner() const
{
	return map;
}

void MapCashShop::SendInfo(Request request)
{
	if (const BasePlayerCharacterEntity *player = map.PlayerCharacters().TryGetPlayerCharacter(request.sender))
		HandleRequestCashShopInfoRoutine(request, player->userId);
	else
		RespondInfo(request, InfoError::UserNotFound);
}

void MapCashShop::Sell(Request request, std::int32_t dataId)
{
	BasePlayerCharacterEntity *player = map.PlayerCharacters().TryGetPlayerCharacter(request.sender);
	const CashShopItem *bundle = GameInstance::CashShopItems().Find(dataId);
	if (player && bundle)
		map.Saves().Add(std::make_shared<Purchase>(*this, request, *player, *bundle));
	else
		RespondBuy(request, {player ? BuyError::ItemNotFound : BuyError::UserNotFound});
}

// Takes the id by value, because the player may be gone before the job is done.
Routine MapCashShop::HandleRequestCashShopInfoRoutine(Request request, std::string userId)
{
	const GetCashJob job(map.Database(), userId);
	const std::int32_t cash = co_await job;
	RespondInfo(request, job.IsError() ? InfoError::NotAvailable : InfoError::None, cash);
}

}
