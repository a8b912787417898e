#include "world/dealing/PlayerDealing.h"

#include <algorithm>
#include <limits>

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "world/dealing/DealingExchange.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerDealing::Describe(ClassInfo<PlayerDealing> &c)
{
	c.Base<Component>();
}

// --- The partner link

BasePlayerCharacterEntity *PlayerDealing::DealingCharacter() const
{
	return App().clock.UnscaledTime() < link.endTime ? link.partner.Get() : nullptr;
}

BasePlayerCharacterEntity *PlayerDealing::Partner(PartnerRequest kind) const
{
	return link.kind == kind ? DealingCharacter() : nullptr;
}

BasePlayerCharacterEntity *PlayerDealing::Asker(PartnerRequest kind) const
{
	return link.isAsked ? Partner(kind) : nullptr;
}

PlayerDealing *PlayerDealing::MutualPartner(PartnerRequest kind) const
{
	const BasePlayerCharacterEntity *partner = Partner(kind);
	return partner && partner->Dealing().Partner(kind) == &Player() ? &partner->Dealing() : nullptr;
}

GameMessage PlayerDealing::CheckTurn(const BasePlayerCharacterEntity &asker)
{
	if (asker.Dealing().IsDealing())
		return GameMessage::CharacterIsInAnotherDeal;
	if (link.isAsked && DealingCharacter() == &asker)
		return GameMessage::TooManyRequests;
	const double now = App().clock.UnscaledTime();
	if (!IsBusy())
		link = {.endTime = std::min(now, link.endTime)}; // it has lapsed, or the partner has left
	return turns.Check(asker.AllowanceId(), link.endTime, now);
}

void PlayerDealing::Ask(BasePlayerCharacterEntity &target, PartnerRequest kind)
{
	const double now = App().clock.UnscaledTime();
	const double lapseTime = now + GameInstance::Singleton()->dealingRequestDuration;
	target.Dealing().turns.Open(Player().AllowanceId(), now);
	if (!link.isAsked || !DealingCharacter()) // else the player may still answer that request
		link = {&target, kind, false, lapseTime};
	target.Dealing().link = {&Player(), kind, true, lapseTime};
}

void PlayerDealing::AcceptRequest(const BasePlayerCharacterEntity &asker)
{
	turns.Accept(asker.AllowanceId());
}

void PlayerDealing::DeclineRequest(PartnerRequest kind, GameMessage notice)
{
	if (const BasePlayerCharacterEntity *asker = Asker(kind))
		turns.Decline(asker->AllowanceId(), App().clock.UnscaledTime());
	if (BasePlayerCharacterEntity *partner = Partner(kind))
		partner->SendGameMessage(notice);
	Player().SendGameMessage(notice);
}

void PlayerDealing::Unlink(PartnerRequest kind)
{
	if (PlayerDealing *partner = MutualPartner(kind))
		partner->ClearLink();
	if (link.kind == kind)
		ClearLink();
}

void PlayerDealing::ClearLink()
{
	link = {.endTime = App().clock.UnscaledTime() - RequestTurns::Pause}; // the answer is here
}

// --- Owning client

bool PlayerDealing::IsAwaitingNotices() const
{
	return isAwaitingResult || App().clock.UnscaledTime() < noticesEndTime;
}

bool PlayerDealing::RequestConfirmDealing()
{
	isAwaitingResult = true;
	return Call(&PlayerDealing::NetFuncConfirmDealing);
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
	else // without a window the player could not leave the trade
		RequestCancelDealing();
}

void PlayerDealing::NetFuncUpdateDealingState(DealingState state)
{
	constexpr double maxNoticeDelay = 2.0; // seconds
	if (state == DealingState::None && std::exchange(isAwaitingResult, false) && Player().IsServer())
		noticesEndTime = App().clock.UnscaledTime() + maxNoticeDelay;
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

// --- Server

void PlayerDealing::NetFuncSendDealingRequest(ObjectId objectId)
{
	BasePlayerCharacterEntity *target = FindPlayer(objectId);
	if (!target || target == &Player())
		return Player().SendGameMessage(GameMessage::NotFoundCharacter);
	if (const GameMessage refusal = target->Dealing().CheckTurn(Player()); refusal != GameMessage::None)
		return Player().SendGameMessage(refusal);
	if (!IsWithinReach(*target))
		return Player().SendGameMessage(GameMessage::CharacterIsTooFar);
	Ask(*target, PartnerRequest::Dealing);
	target->Dealing().RequestReceiveDealingRequest(Player().GetObjectId());
}

void PlayerDealing::NetFuncAcceptDealingRequest()
{
	BasePlayerCharacterEntity *asker = Asker(PartnerRequest::Dealing);
	if (!asker) // a running trade, the player's own request or an invitation is left as it is
		return Player().SendGameMessage(GameMessage::CannotAcceptDealingRequest);
	AcceptRequest(*asker);
	if (asker->Dealing().IsDealing() || !IsWithinReach(*asker))
	{
		Player().SendGameMessage(asker->Dealing().IsDealing() ? GameMessage::CannotAcceptDealingRequest
															  : GameMessage::CharacterIsTooFar);
		return StopDealing();
	}
	// The asker may have asked somebody else since.
	constexpr double noLimit = std::numeric_limits<double>::infinity();
	asker->Dealing().link = {&Player(), PartnerRequest::Dealing, false, noLimit};
	link = {asker, PartnerRequest::Dealing, false, noLimit};
	asker->Dealing().StartDealing(Player());
	StartDealing(*asker);
}

void PlayerDealing::NetFuncDeclineDealingRequest()
{
	DeclineRequest(PartnerRequest::Dealing, GameMessage::DealingRequestDeclined);
	StopDealing();
}

void PlayerDealing::NetFuncSetDealingItem(std::int16_t itemIndex, std::int16_t amount)
{
	const ItemList &inventory = Player().NonEquipItems();
	if (!CanChangeOffer() || itemIndex < 0 || itemIndex >= inventory.Count())
		return;
	const Shared<CharacterItem> stack = inventory[itemIndex];
	if (!stack || amount < 0 || amount > (IsEmptySlot(stack) ? 0 : stack->amount))
		return;
	// Entries whose item is gone go too: no slot names them any more, and they would void the trade.
	std::erase_if(dealingItems, [&](const DealingCharacterItem &offered)
				  { return offered.characterItem->id == stack->id || IndexOfOfferedItem(Player(), offered) < 0; });
	if (amount > 0)
	{
		dealingItems.push_back({itemIndex, stack->Clone()});
		dealingItems.back().characterItem->amount = amount;
	}
	RequestUpdateDealingItems(dealingItems);
	if (PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing))
		partner->RequestUpdateAnotherDealingItems(dealingItems);
}

void PlayerDealing::NetFuncSetDealingGold(std::int32_t gold)
{
	if (CanChangeOffer())
		SetDealingGold(std::max(std::min(gold, Player().Gold()), 0));
}

void PlayerDealing::NetFuncLockDealing()
{
	if (CanChangeOffer())
		SetDealingState(DealingState::LockDealing);
}

void PlayerDealing::NetFuncConfirmDealing()
{
	PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing);
	if (dealingState != DealingState::LockDealing || !partner || partner->dealingState < DealingState::LockDealing)
		return Player().SendGameMessage(GameMessage::InvalidDealingState);
	SetDealingState(DealingState::ConfirmDealing);
	if (partner->dealingState == DealingState::ConfirmDealing)
		FinishDealing(*partner);
}

void PlayerDealing::NetFuncCancelDealing()
{
	if (const PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing))
		partner->Player().SendGameMessage(GameMessage::DealingCanceled);
	Player().SendGameMessage(GameMessage::DealingCanceled);
	StopDealing();
}

bool PlayerDealing::IsWithinReach(const BasePlayerCharacterEntity &other) const
{
	return Distance(Player().Position(), other.Position()) <= GameInstance::Singleton()->conversationDistance;
}

bool PlayerDealing::CanChangeOffer() const
{
	if (dealingState != DealingState::Dealing)
		Player().SendGameMessage(GameMessage::InvalidDealingState);
	return dealingState == DealingState::Dealing;
}

void PlayerDealing::SetDealingState(DealingState state)
{
	dealingState = state;
	RequestUpdateDealingState(state);
	if (PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing))
		partner->RequestUpdateAnotherDealingState(state);
}

void PlayerDealing::SetDealingGold(std::int32_t gold)
{
	dealingGold = gold;
	RequestUpdateDealingGold(gold);
	if (PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing))
		partner->RequestUpdateAnotherDealingGold(gold);
}

void PlayerDealing::ClearDealingData()
{
	SetDealingState(DealingState::None);
	SetDealingGold(0);
	dealingItems.clear();
}

void PlayerDealing::StartDealing(const BasePlayerCharacterEntity &partner)
{
	ClearDealingData();
	SetDealingState(DealingState::Dealing);
	RequestAcceptedDealingRequest(partner.GetObjectId());
	// The player's other requests lapse now.
	const PlayerRegistry &players = BaseGameNetworkManager::Singleton()->PlayerCharacters();
	for (BasePlayerCharacterEntity *other : players.GetPlayerCharacters())
		if (PlayerDealing &asked = other->Dealing(); asked.Asker(PartnerRequest::Dealing) == &Player())
		{
			asked.link.endTime = App().clock.UnscaledTime();
			asked.RequestUpdateDealingState(DealingState::None);
		}
}

void PlayerDealing::FinishDealing(PlayerDealing &partner)
{
	const auto refuse = [&](GameMessage toPlayer, GameMessage toPartner)
	{
		Player().SendGameMessage(toPlayer);
		partner.Player().SendGameMessage(toPartner);
		StopDealing();
	};
	const DealingOffer own{Player(), dealingItems, dealingGold};
	const DealingOffer other{partner.Player(), partner.dealingItems, partner.dealingGold};
	if (!IsOfferCovered(own) || !IsOfferCovered(other))
		return refuse(GameMessage::DealingCanceled, GameMessage::DealingCanceled);
	if (OfferWillOverwhelm(own, other))
		return refuse(GameMessage::AnotherCharacterCannotCarryAnymore, GameMessage::CannotCarryAnymore);
	if (OfferWillOverwhelm(other, own))
		return refuse(GameMessage::CannotCarryAnymore, GameMessage::AnotherCharacterCannotCarryAnymore);

	// No remote call may come between these changes: it would send a client its items without its gold.
	ExchangeOffers(own, other);
	partner.NotifyReceived(*this);
	NotifyReceived(partner);
	StopDealing();
	BaseGameNetworkManager::Singleton()->SaveCharacters({&Player(), &partner.Player()});
}

void PlayerDealing::NotifyReceived(const PlayerDealing &giver) const
{
	BaseGameNetworkManager &session = *BaseGameNetworkManager::Singleton();
	const ConnectionId connection = Player().GetConnectionId();
	for (const DealingCharacterItem &offered : giver.dealingItems)
		session.SendNotifyRewardItem(connection, offered.characterItem->dataId, offered.characterItem->amount);
	session.SendNotifyRewardGold(connection, giver.dealingGold);
}

void PlayerDealing::StopDealing()
{
	if (PlayerDealing *partner = MutualPartner(PartnerRequest::Dealing))
		partner->ClearDealingData();
	ClearDealingData();
	Unlink(PartnerRequest::Dealing);
}
}
