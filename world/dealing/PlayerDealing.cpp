#include "world/dealing/PlayerDealing.h"

#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerDealing::Describe(ClassInfo<PlayerDealing> &c)
{
	c.Base<Component>();
}

bool PlayerDealing::RequestSendDealingRequest(ObjectId objectId)
{
	return Call(&PlayerDealing::NetFuncSendDealingRequest, objectId);
}

bool PlayerDealing::RequestAcceptDealingRequest()
{
	return Call(&PlayerDealing::NetFuncAcceptDealingRequest);
}

bool PlayerDealing::RequestDeclineDealingRequest()
{
	return Call(&PlayerDealing::NetFuncDeclineDealingRequest);
}

bool PlayerDealing::RequestSetDealingItem(std::int16_t itemIndex, std::int16_t amount)
{
	return Call(&PlayerDealing::NetFuncSetDealingItem, itemIndex, amount);
}

bool PlayerDealing::RequestSetDealingGold(std::int32_t gold)
{
	return Call(&PlayerDealing::NetFuncSetDealingGold, gold);
}

bool PlayerDealing::RequestLockDealing()
{
	return Call(&PlayerDealing::NetFuncLockDealing);
}

bool PlayerDealing::RequestConfirmDealing()
{
	return Call(&PlayerDealing::NetFuncConfirmDealing);
}

bool PlayerDealing::RequestCancelDealing()
{
	return Call(&PlayerDealing::NetFuncCancelDealing);
}

bool PlayerDealing::RequestReceiveDealingRequest(ObjectId objectId)
{
	return Call(&PlayerDealing::NetFuncReceiveDealingRequest, objectId);
}

bool PlayerDealing::RequestAcceptedDealingRequest(ObjectId objectId)
{
	return Call(&PlayerDealing::NetFuncAcceptedDealingRequest, objectId);
}

bool PlayerDealing::RequestUpdateDealingState(DealingState state)
{
	return Call(&PlayerDealing::NetFuncUpdateDealingState, state);
}

bool PlayerDealing::RequestUpdateAnotherDealingState(DealingState state)
{
	return Call(&PlayerDealing::NetFuncUpdateAnotherDealingState, state);
}

bool PlayerDealing::RequestUpdateDealingGold(std::int32_t gold)
{
	return Call(&PlayerDealing::NetFuncUpdateDealingGold, gold);
}

bool PlayerDealing::RequestUpdateAnotherDealingGold(std::int32_t gold)
{
	return Call(&PlayerDealing::NetFuncUpdateAnotherDealingGold, gold);
}

bool PlayerDealing::RequestUpdateDealingItems(const DealingCharacterItems &items)
{
	return Call(&PlayerDealing::NetFuncUpdateDealingItems, items);
}

bool PlayerDealing::RequestUpdateAnotherDealingItems(const DealingCharacterItems &items)
{
	return Call(&PlayerDealing::NetFuncUpdateAnotherDealingItems, items);
}

void PlayerDealing::NetFuncReceiveDealingRequest(ObjectId objectId)
{
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowDealingRequestDialog(*other);
}

void PlayerDealing::NetFuncAcceptedDealingRequest(ObjectId objectId)
{
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowDealingDialog(*other);
}

void PlayerDealing::NetFuncUpdateDealingState(DealingState state)
{
	Player().onUpdateDealingState(state);
}

void PlayerDealing::NetFuncUpdateAnotherDealingState(DealingState state)
{
	Player().onUpdateAnotherDealingState(state);
}

void PlayerDealing::NetFuncUpdateDealingGold(std::int32_t gold)
{
	Player().onUpdateDealingGold(gold);
}

void PlayerDealing::NetFuncUpdateAnotherDealingGold(std::int32_t gold)
{
	Player().onUpdateAnotherDealingGold(gold);
}

void PlayerDealing::NetFuncUpdateDealingItems(const DealingCharacterItems &items)
{
	Player().onUpdateDealingItems(items);
}

void PlayerDealing::NetFuncUpdateAnotherDealingItems(const DealingCharacterItems &items)
{
	Player().onUpdateAnotherDealingItems(items);
}

}
