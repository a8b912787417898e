#include "world/dealing/PlayerDealing.h"

#include <algorithm>

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"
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
	const bool hasLapsed =
		App().clock.UnscaledTime() - link.request.time >= GameInstance::Singleton()->dealingRequestDuration;
	return IsDealing() || !hasLapsed ? link.partner.Get() : nullptr;
}

BasePlayerCharacterEntity *PlayerDealing::Partner(PartnerRequest kind) const
{
	return link.kind == kind ? DealingCharacter() : nullptr;
}

BasePlayerCharacterEntity *PlayerDealing::Asker(PartnerRequest kind) const
{
	return link.request.asker.empty() ? nullptr : Partner(kind);
}

PlayerDealing *PlayerDealing::MutualPartner(PartnerRequest kind) const
{
	const BasePlayerCharacterEntity *partner = Partner(kind);
	return partner && partner->Dealing().Partner(kind) == &Player() ? &partner->Dealing() : nullptr;
}

GameMessage PlayerDealing::TakeTurn(const BasePlayerCharacterEntity &asker)
{
	if (asker.Dealing().IsDealing() || IsDealing())
		return GameMessage::CharacterIsInAnotherDeal;
	const std::string &id = asker.AllowanceId();
	const double now = App().clock.UnscaledTime();
	const bool isOpen = DealingCharacter();
	if (!isOpen)
		ClearLink();
	if (link.request.asker == id || turns.MustWait(id, now))
		return GameMessage::TooManyRequests;
	return turns.TryTake(id, now, isOpen ? &link.request : nullptr) ? GameMessage::None
																	: GameMessage::CharacterIsInAnotherDeal;
}

void PlayerDealing::Ask(BasePlayerCharacterEntity &target, PartnerRequest kind)
{
	const double now = App().clock.UnscaledTime();
	target.Dealing().Unlink(target.Dealing().link.kind); // an earlier request gives way
	link = {&target, kind, {{}, now}};
	target.Dealing().link = {&Player(), kind, {Player().AllowanceId(), now}};
}

void PlayerDealing::AcceptRequest()
{
	turns.Accept(std::exchange(link.request.asker, {}));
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
	const double lapseTime = link.request.time + GameInstance::Singleton()->dealingRequestDuration;
	if (!link.request.asker.empty())
		turns.TurnDown(link.request.asker, std::min(App().clock.UnscaledTime(), lapseTime));
	link = {};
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
	if (const GameMessage refusal = target->Dealing().TakeTurn(Player()); refusal != GameMessage::None)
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
	AcceptRequest();
	if (asker->Dealing().IsDealing() || !IsWithinReach(*asker))
	{
		Player().SendGameMessage(asker->Dealing().IsDealing() ? GameMessage::CannotAcceptDealingRequest
															  : GameMessage::CharacterIsTooFar);
		return StopDealing();
	}
	// The asker may have asked somebody else since.
	link.request.time = App().clock.UnscaledTime();
	asker->Dealing().link = {&Player(), PartnerRequest::Dealing, {{}, link.request.time}};
	asker->Dealing().StartDealing(Player());
	StartDealing(*asker);
}

void PlayerDealing::NetFuncDeclineDealingRequest()
{
	if (BasePlayerCharacterEntity *partner = Partner(PartnerRequest::Dealing))
		partner->SendGameMessage(GameMessage::DealingRequestDeclined);
	Player().SendGameMessage(GameMessage::DealingRequestDeclined);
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
	{
		// Otherwise the links of a long trade would lapse with the first state None, before both clients are told.
		link.request.time = partner->link.request.time = App().clock.UnscaledTime();
		partner->ClearDealingData();
	}
	ClearDealingData();
	Unlink(PartnerRequest::Dealing);
}
}
