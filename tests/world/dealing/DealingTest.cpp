#include <limits>
#include <map>
#include <set>

#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "core/contracts/BaseGameSaveSystem.h"
#include "core/items/BaseItem.h"
#include "session/social/PartyService.h"
#include "tests/support/RunLength.h"
#include "tests/support/TestSession.h"
#include "world/dealing/PlayerDealing.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerStorage.h"
#include "world/social/PlayerSocial.h"

using namespace Talvaro;

namespace
{

// The host and the guests Ada and Bo stand together. Each starts with a sword, five potions and 100 gold.
class Dealing : public testing::Test
{
protected:
	using Peer = TestSession::Peer;
	using Codes = std::vector<int>;
	using D = PlayerDealing;
	using Goods = std::map<std::string, int>; // amounts by item name, and "gold"
	static constexpr float step = 0.1f;

	Dealing()
	{
		for (const char *name : {"Host", "Ada", "Bo"})
		{
			Peer &peer = session.Add(name);
			peer.Manager().autoSaveDuration = 1e9f;
			peer.Manager().onClientReceiveGameMessage.Add(nullptr, [this, &peer](GameMessage code)
														  { codes[&peer].push_back(static_cast<int>(code)); });
			peer.Do([&] { Stock(peer.Character()), Saves().SaveCharacter(peer.Character()); });
			session.Enter(peer, &peer == &Host() ? GameStartType::Host : GameStartType::Client);
		}
	}

	Peer &Host() { return session.Host(); }
	Peer &Ada() { return *session.Peers()[1]; }
	Peer &Bo() { return *session.Peers()[2]; }
	BasePlayerCharacterEntity &OnServer(const Peer &peer) { return *Host().Copy(peer); }
	static BaseGameSaveSystem &Saves() { return *GameInstance::Singleton()->SaveSystem(); }
	static PlayerCharacterData Saved(Peer &peer)
	{
		return peer.Do([] { return Saves().LoadCharacters().at(0); });
	}
	static void Stock(IPlayerCharacterData &character)
	{
		character.NonEquipItems().Clear();
		character.NonEquipItems().Add(CharacterItem::Create(BaseGameData::MakeDataId("Sword")));
		character.NonEquipItems().Add(CharacterItem::Create(BaseGameData::MakeDataId("RedPotion"), 1, 5));
		character.SetGold(100);
	}
	static void Count(Goods &goods, IPlayerCharacterData &character)
	{
		goods["gold"] += character.Gold();
		for (const auto &item : character.NonEquipItems())
			if (NotEmptySlot(item))
				goods[item->GetItem()->Name()] += item->amount;
	}
	static Goods GoodsOf(IPlayerCharacterData &&character) { return GoodsOf(character); }
	static Goods GoodsOf(IPlayerCharacterData &character)
	{
		Goods goods;
		Count(goods, character);
		return goods;
	}

	void Deliver() { session.Run(2 * step, step); }
	template <class... Params, class... Args> Codes Send(Peer &peer, bool (D::*request)(Params...), Args... args)
	{
		codes.clear();
		peer.Do([&] { (peer.Player()->Dealing().*request)(args...); });
		Deliver();
		return codes[&peer];
	}
	Codes Ask(Peer &asker, const Peer &other)
	{
		return Send(asker, &D::RequestSendDealingRequest, other.Player()->GetObjectId());
	}
	void Open(Peer &asker, Peer &other) { Ask(asker, other), Send(other, &D::RequestAcceptDealingRequest); }
	// Ada offers her sword and three potions, Bo 60 gold.
	void OfferAndLock()
	{
		Open(Ada(), Bo());
		Send(Ada(), &D::RequestSetDealingItem, 0, 1), Send(Ada(), &D::RequestSetDealingItem, 1, 3);
		Send(Bo(), &D::RequestSetDealingGold, 60);
		Send(Ada(), &D::RequestLockDealing), Send(Bo(), &D::RequestLockDealing);
	}

	// Plays one step of a client that trades without a pause.
	void Trade(Peer &peer, Random &random);
	void PlayChaos(int seed, int rounds);

	std::map<const Peer *, Codes> codes;
	struct Window
	{
		Ref<BasePlayerCharacterEntity> player;
		DealingState own = DealingState::None, other = DealingState::None;
		Ref<BasePlayerCharacterEntity> partner;
	};
	std::map<const Peer *, Window> windows;
	int goldNotices = 0; // two for each trade
	TestSession session{{.startsHost = false}};
};

void Dealing::Trade(Peer &peer, Random &random)
{
	const PeerScope scope(peer.App());
	BasePlayerCharacterEntity &player = *peer.Player();
	PlayerDealing &dealing = player.Dealing();
	Window &window = windows[&peer];
	if (window.player != &player)
	{
		window = {&player};
		player.onUpdateDealingState.Add(nullptr, [&window](DealingState state) { window.own = state; });
		player.onUpdateAnotherDealingState.Add(nullptr, [&window](DealingState state) { window.other = state; });
		player.onShowDealingDialog.Add(nullptr, [&window](auto &partner) { window.partner = &partner; });
		player.onShowDealingRequestDialog.Add(nullptr, [&dealing](auto &) { dealing.RequestAcceptDealingRequest(); });
	}
	const BasePlayerCharacterEntity *other = session.Peers()[random.Range(0, 3)]->Player();
	if (window.own == DealingState::None)
	{
		if (other && random.Value() < 0.3f)
			dealing.RequestSendDealingRequest(other->GetObjectId());
	}
	else if (!window.partner)
		dealing.RequestCancelDealing();
	else if (window.own == DealingState::Dealing)
	{
		for (const int amount : {1, 2})
			dealing.RequestSetDealingItem(static_cast<std::int16_t>(random.Range(0, 3)),
										  static_cast<std::int16_t>(amount));
		dealing.RequestSetDealingGold(random.Range(0, 60));
		dealing.RequestLockDealing();
	}
	else if (window.own == DealingState::LockDealing && window.other >= DealingState::LockDealing)
		dealing.RequestConfirmDealing();
}

void Dealing::PlayChaos(int seed, int rounds)
{
	session.Link() = {.delay = 0.15, .jitter = 0.03, .loss = 0.05};
	Random random(seed);
	for (const auto &peer : session.Peers())
	{
		peer->Manager().onNotifyRewardGold.Add(nullptr,
											   [this, &peer = *peer](std::int32_t)
											   {
												   // The HUD tells a trade's notice from a reward's by this.
												   EXPECT_TRUE(!peer.Player() ||
															   peer.Player()->Dealing().IsAwaitingNotices());
												   ++goldNotices;
											   });
		peer->Do([] { GameInstance::Singleton()->dealingRequestDuration = 1.0f; });
	}
	const auto start = [&](Peer &peer)
	{
		peer.Manager().selectedCharacter = Saved(peer);
		peer.Character().currentPosition = Zero;
		peer.Start(&peer == &Host() ? GameStartType::Host : GameStartType::Client);
	};
	const auto expectAllOnce = [&](auto characterOf)
	{
		Goods total;
		std::set<std::string> ids;
		for (const auto &peer : session.Peers())
		{
			const PeerScope scope(peer->App());
			PlayerCharacterData character = characterOf(*peer);
			Count(total, character);
			for (const auto &item : character.nonEquipItems)
				EXPECT_TRUE(IsEmptySlot(item) || ids.insert(item->id).second);
		}
		EXPECT_EQ(total, (Goods{{"Sword", 3}, {"RedPotion", 15}, {"gold", 300}}));
	};

	for (int round = 0; round < rounds && !HasFailure(); ++round)
	{
		SCOPED_TRACE(round);
		for (int i = 0; i < 150; ++i, session.Run(step, step))
			for (const auto &peer : session.Peers())
			{
				const bool isConfirming = peer->Player() && peer->Player()->Dealing().IsAwaitingResult();
				if (peer->IsAtHome())
					start(*peer);
				else if (random.Value() < (peer.get() == &Host() ? 0.001f : isConfirming ? 0.08f : 0.004f))
					peer->Do([&] { peer->Manager().Leave(); });
				else if (peer->Player())
					Trade(*peer, random);
				if (peer.get() == &Host() && peer->Player() && random.Value() < 0.007f)
				{
					const char *map = Host()->scenes.ActiveName() == "FieldScene" ? "Island" : "Field";
					Host().Do([&] { Host().Manager().WarpCharacter(*Host().Player(), map, Zero); });
				}
			}
		// Autosave is off: the files hold only what trades, map changes and leaving have saved.
		session.Run(3.0f, step);
		expectAllOnce(&Saved);
		expectAllOnce([](Peer &peer) { return peer.Player() ? PlayerCharacterData(*peer.Player()) : Saved(peer); });
	}
	const int trades = goldNotices / 2;
	EXPECT_GT(trades, rounds);
	RecordProperty("trades", trades);
}

}

TEST_F(Dealing, BothDevicesSaveTheExchangeAtOnce)
{
	const PeerScope scope(Host().App());
	const std::string swordId = OnServer(Ada()).NonEquipItems()[0]->id;
	OfferAndLock();
	EXPECT_FALSE(OnServer(Ada()).CanDoActions());
	// Items are found by id, and lock timers may run.
	ItemList &bag = OnServer(Ada()).NonEquipItems();
	const auto sword = bag[0];
	sword->Lock(3.0f);
	bag.RemoveAt(0);
	bag.Add(sword);

	Send(Ada(), &D::RequestConfirmDealing);
	EXPECT_EQ(Send(Bo(), &D::RequestConfirmDealing), Codes{});
	EXPECT_TRUE(OnServer(Ada()).CanDoActions() && OnServer(Bo()).CanDoActions());
	Deliver(); // the host writes first, and then has the guests write
	EXPECT_EQ(GoodsOf(Saved(Ada())), (Goods{{"RedPotion", 2}, {"gold", 160}}));
	EXPECT_EQ(GoodsOf(Saved(Bo())), (Goods{{"Sword", 2}, {"RedPotion", 8}, {"gold", 40}}));
	EXPECT_GE(IndexOfNonEquipItem(OnServer(Bo()), swordId), 0);
}

TEST_F(Dealing, NothingChangesHandsUnlessEverythingCan)
{
	const PeerScope scope(Host().App());
	BasePlayerCharacterEntity &ada = OnServer(Ada()), &bo = OnServer(Bo());
	const auto fillBosBag = [&]
	{
		while (IndexOfEmptyNonEquipItemSlot(bo) >= 0)
			AddOrSetNonEquipItems(bo, CharacterItem::Create(BaseGameData::MakeDataId("Feather")));
	};
	// Ada's changed client sends requests that her windows would not allow during a trade.
	const auto forge = [&]<class T, class... Params>(void (T::*function)(Params...), auto... args)
	{
		BasePlayerCharacterEntity &own = *Ada().Player();
		Ada().Do([&] { own.GetNetworkIdentity().Call(*own.Get<T>(), function, static_cast<Params>(args)...); });
		Deliver();
	};
	NpcDialog shop;
	shop.type = NpcDialogType::Shop;
	const auto sell = [&]
	{
		ada.Npc().currentNpcDialog = &shop;
		forge(&PlayerItems::NetFuncSellItem, 0, 1);
		ada.Npc().currentNpcDialog = nullptr;
	};
	const auto refine = [&]
	{
		IncreaseItems(ada, CharacterItem::Create(BaseGameData::MakeDataId("IronBar")));
		forge(&PlayerItems::NetFuncRefineItem, InventoryType::NonEquipItems, 0);
	};
	const auto drinkThree = [&]
	{
		for (int i = 0; i < 3; ++i)
			forge(&PlayerItems::NetFuncUseItem, 1);
	};
	const auto store = [&]
	{
		ada.Storage().OpenStorage(StorageType::Player, nullptr);
		forge(&PlayerStorage::NetFuncMoveItemToStorage, 0, 1, -1);
	};
	const struct
	{
		const char *what;
		std::function<void()> change;
		int adasCode, bosCode;
	} cases[] = {
		{"sold", sell, 27, 27},
		{"dismantled", [&] { forge(&PlayerItems::NetFuncDismantleItem, 0); }, 27, 27},
		{"stored", store, 27, 27},
		{"swapped for its like", [&] { Stock(ada); }, 27, 27},
		{"refined", refine, 27, 27},
		{"worn down", [&] { ada.NonEquipItems()[0]->durability -= 1.0f; }, 27, 27},
		{"used up", drinkThree, 27, 27},
		{"gold banked", [&] { bo.Storage().NetFuncDepositGold(41); }, 27, 27},
		{"gold overflows", [&] { ada.SetGold(std::numeric_limits<std::int32_t>::max() - 59); }, 7, 28},
		{"no free slot", fillBosBag, 28, 7},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		Stock(ada), Stock(bo);
		FillEmptySlots(ada, true), FillEmptySlots(bo, true);
		OfferAndLock();
		c.change();
		const std::pair before(GoodsOf(ada), GoodsOf(bo));
		Send(Ada(), &D::RequestConfirmDealing);
		EXPECT_EQ(Send(Bo(), &D::RequestConfirmDealing), Codes{c.bosCode});
		EXPECT_EQ(codes[&Ada()], Codes{c.adasCode});
		EXPECT_EQ(std::pair(GoodsOf(ada), GoodsOf(bo)), before);
		EXPECT_FALSE(ada.Dealing().IsBusy() || bo.Dealing().IsBusy());
	}
}

TEST_F(Dealing, OffersAreValidated)
{
	const PeerScope scope(Host().App());
	const PlayerDealing &ada = OnServer(Ada()).Dealing();
	std::vector<int> shown; // the amounts on Bo's screen
	Bo().Player()->onUpdateAnotherDealingItems.Add(nullptr,
												   [&](const DealingCharacterItems &items)
												   {
													   shown.clear();
													   for (const DealingCharacterItem &item : items)
														   shown.push_back(item.characterItem->amount);
												   });
	EXPECT_EQ(Send(Ada(), &D::RequestSetDealingItem, 0, 1), Codes{26});
	Open(Ada(), Bo());
	const struct
	{
		std::int16_t index, amount;
		std::vector<int> shown;
	} offers[] = {
		{1, 2, {2}}, {-1, 1, {2}},   {32767, 1, {2}}, {1, -1, {2}},
		{1, 6, {2}}, {0, 1, {2, 1}}, {1, 5, {1, 5}},  {0, 0, {5}},
	};
	for (const auto &offer : offers)
	{
		Send(Ada(), &D::RequestSetDealingItem, offer.index, offer.amount);
		EXPECT_EQ(shown, offer.shown) << offer.index << " " << offer.amount;
	}
	// The same stack, from another slot.
	OnServer(Ada()).NonEquipItems().RemoveAt(0);
	Send(Ada(), &D::RequestSetDealingItem, 0, 4);
	EXPECT_EQ(shown, std::vector{4});

	Send(Ada(), &D::RequestSetDealingGold, 101);
	EXPECT_EQ(ada.DealingGold(), 100);
	Send(Ada(), &D::RequestSetDealingGold, -1);
	EXPECT_EQ(ada.DealingGold(), 0);
	Send(Ada(), &D::RequestLockDealing);
	EXPECT_EQ(Send(Ada(), &D::RequestSetDealingGold, 1), Codes{26});
	EXPECT_EQ(Send(Ada(), &D::RequestConfirmDealing), Codes{26});
	EXPECT_EQ(ada.GetDealingState(), DealingState::LockDealing);
}

TEST_F(Dealing, OnlyTheAskedAcceptAndNobodyTradesTwice)
{
	const PeerScope scope(Host().App());
	const auto partnerOf = [&](Peer &peer) { return OnServer(peer).Dealing().DealingCharacter(); };
	EXPECT_EQ(Ask(Ada(), Ada()), Codes{3});
	EXPECT_EQ(Send(Ada(), &D::RequestAcceptDealingRequest), Codes{24});
	Ask(Ada(), Bo());
	EXPECT_EQ(Send(Ada(), &D::RequestAcceptDealingRequest), Codes{24});
	EXPECT_EQ(Ask(Host(), Bo()), Codes{22});

	// Ada asks a second player, and the first accepts.
	Ask(Ada(), Host());
	bool isHostTold = false;
	Host().Player()->onUpdateDealingState.Add(nullptr, [&](DealingState) { isHostTold = true; });
	EXPECT_EQ(Send(Bo(), &D::RequestAcceptDealingRequest), Codes{});
	EXPECT_TRUE(isHostTold && !OnServer(Host()).Dealing().IsBusy());
	EXPECT_EQ(Send(Host(), &D::RequestAcceptDealingRequest), Codes{24});
	EXPECT_EQ(Ask(Ada(), Host()), Codes{22});
	Host().Manager().Parties().CreateParty(OnServer(Ada()), false, false);
	OnServer(Ada()).Social().NetFuncSendPartyInvitation(Host().Player()->GetObjectId());
	OnServer(Bo()).Social().NetFuncDeclinePartyInvitation();
	Send(Bo(), &D::RequestAcceptDealingRequest), Send(Host(), &D::RequestCancelDealing);
	EXPECT_EQ(partnerOf(Ada()), &OnServer(Bo()));
	EXPECT_EQ(partnerOf(Bo()), &OnServer(Ada()));
	EXPECT_EQ(partnerOf(Host()), nullptr);

	// A trade outlasts the time of a request, and ends on both sides.
	GameInstance::Singleton()->dealingRequestDuration = 0.5f;
	EXPECT_EQ(Send(Bo(), &D::RequestCancelDealing), Codes{27});
	EXPECT_EQ(codes[&Ada()], Codes{27});
	EXPECT_FALSE(OnServer(Ada()).Dealing().IsBusy());

	Ask(Bo(), Ada());
	session.Run(0.4f, step);
	EXPECT_EQ(Send(Ada(), &D::RequestAcceptDealingRequest), Codes{24});
	EXPECT_EQ(codes[&Bo()], Codes{});
	EXPECT_EQ(Ask(Bo(), Ada()), Codes{22}) << "an answer may still be under way";
	session.Run(0.5f, step);
	Ask(Bo(), Ada());
	OnServer(Ada()).Teleport({30, 0, 0});
	EXPECT_EQ(Send(Ada(), &D::RequestAcceptDealingRequest), Codes{23});
	EXPECT_EQ(Ask(Bo(), Ada()), Codes{23});
}

TEST(RequestTurns, AFriendGetsThroughOnceEachStrangerIsDeclined)
{
	RequestTurns turns;
	std::string open;
	double endTime = 0.0;
	int declined = 0;
	for (double now = 0.0, friendTime = 0.0; open != "friend" && now < 60.0; now += 0.1)
	{
		const auto ask = [&](const std::string &asker)
		{
			if (turns.Check(asker, endTime, now) != GameMessage::None)
				return;
			turns.Open(open = asker, now);
			endTime = now + 2.0;
		};
		if (!open.empty() && now >= endTime)
			turns.Decline(std::exchange(open, ""), now), ++declined;
		for (const char *stranger : {"1", "2", "3", "4", "5", "6"})
			ask(stranger);
		if (now >= friendTime)
			ask("friend"), friendTime += 5.0;
	}
	EXPECT_EQ(open, "friend");
	EXPECT_LE(declined, 6);
}

TEST(RequestTurns, WhoeverDoesNotAskAgainKeepsNobodyWaiting)
{
	constexpr double lapseTime = 20.0;
	RequestTurns turns;
	turns.Open("Ada", 0.0);
	EXPECT_EQ(turns.Check("Bo", lapseTime, 15.0), GameMessage::CharacterIsInAnotherDeal);
	EXPECT_EQ(turns.Check("Ada", lapseTime, 20.4), GameMessage::CharacterIsInAnotherDeal);
	EXPECT_EQ(turns.Check("Bo", lapseTime, 20.5), GameMessage::None) << "but he stands too far away";
	EXPECT_EQ(turns.Check("Ada", lapseTime, 20.6), GameMessage::None);
}

TEST_F(Dealing, WhoeverIsTurnedDownWaitsLongerEachTime)
{
	const PeerScope scope(Host().App());
	Host().Manager().Parties().CreateParty(OnServer(Ada()), false, false);
	int received = 0;
	for (int i = 0; i < 100; ++i)
	{
		Ada().Do([&] { Ada().Player()->Social().RequestSendPartyInvitation(Bo().Player()->GetObjectId()); });
		EXPECT_EQ(Ask(Ada(), Bo()).back(), 87) << "the invitation is open, or she must wait";
		received += OnServer(Bo()).Dealing().IsBusy();
		OnServer(Bo()).Social().NetFuncDeclinePartyInvitation();
	}
	EXPECT_LE(received, 4);
	EXPECT_EQ(Ask(Host(), Bo()), Codes{});
	EXPECT_EQ(Ask(Bo(), Ada()), Codes{});
	EXPECT_EQ(Send(Bo(), &D::RequestAcceptDealingRequest), Codes{}) << "his own request leaves the host's open";
	Send(Host(), &D::RequestCancelDealing);
	EXPECT_EQ(Ask(Host(), Bo()), Codes{});
	Send(Bo(), &D::RequestDeclineDealingRequest);

	Ada().Do([&] { Ada().Manager().Leave(); });
	Deliver();
	Peer &cy = session.Join("Cy");
	Ask(cy, Bo());
	EXPECT_FALSE(OnServer(Bo()).Dealing().IsBusy()) << "Ada, as somebody else";
}

TEST_F(Dealing, APartnerWhoDiesOrVanishesLeavesNobodyStuck)
{
	const PeerScope scope(Host().App());
	const std::function<void()> steps[] = {
		[&] { Ask(Bo(), Ada()); },
		[&] { Send(Ada(), &D::RequestAcceptDealingRequest), Send(Bo(), &D::RequestSetDealingItem, 0, 1); },
		[&] { Send(Ada(), &D::RequestLockDealing), Send(Bo(), &D::RequestLockDealing); },
		[&] { Send(Bo(), &D::RequestConfirmDealing); },
	};
	const Goods before = GoodsOf(OnServer(Ada()));
	for (std::size_t count = 1; count <= std::size(steps); ++count)
	{
		SCOPED_TRACE(count);
		for (const auto &play : std::span(steps, count))
			play();
		OnServer(Bo()).SetCurrentHp(0);
		OnServer(Bo()).Killed(nullptr);
		Send(Ada(), &D::RequestCancelDealing);
		EXPECT_FALSE(OnServer(Ada()).Dealing().IsBusy() || OnServer(Bo()).Dealing().IsBusy());

		for (const auto &play : std::span(steps, count)) // the dead may trade
			play();
		EXPECT_EQ(OnServer(Ada()).Dealing().IsDealing(), count > 1);
		Host().Manager().Disconnect(Bo().Connection());
		Deliver();
		EXPECT_EQ(Send(Ada(), &D::RequestAcceptDealingRequest), Codes{24});
		EXPECT_EQ(Send(Ada(), &D::RequestConfirmDealing), Codes{26});
		Send(Ada(), &D::RequestCancelDealing);
		EXPECT_TRUE(OnServer(Ada()).CanDoActions());
		EXPECT_EQ(GoodsOf(OnServer(Ada())), before);
		session.Enter(Bo());
	}
}

TEST_F(Dealing, AGuestWhoLeavesAfterConfirmingSavesTheResult)
{
	OfferAndLock();
	Send(Bo(), &D::RequestConfirmDealing);
	session.Link() = {.delay = 0.15};
	Ada().Do([&] { Ada().Player()->Dealing().RequestConfirmDealing(), Ada().Manager().Leave(); });
	ASSERT_TRUE(session.RunUntil([&] { return Ada().IsAtHome(); }, 1.5f));
	EXPECT_EQ(Saved(Ada()).gold, 160);
	EXPECT_EQ(Saved(Bo()).gold, 40);
}

TEST_F(Dealing, GoodsExistOnceWhilePlayersComeAndGo)
{
	PlayChaos(IsLongRun() ? 2 : 1, RunLength(4, 200));
}
