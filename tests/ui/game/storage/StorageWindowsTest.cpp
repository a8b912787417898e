/*
 * Drives the storage, campfire and cash shop windows of a guest's HUD against a simulated host,
 * and checks both what the windows show and what the host holds. The link is slow and loses
 * messages, so a request takes effect only after Wait has run the session. Changes on the host are
 * made inside Do or a PeerScope, those of the guest through the player's Request methods or the
 * input driver. A storage test therefore builds on the host, waits for the guest to receive the
 * building, opens it and waits again before it reads a window.
 */
#include <atomic>

#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "core/items/BaseItem.h"
#include "engine/platform/ImageDownloader.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/Image.h"
#include "engine/ui/widgets/ScrollView.h"
#include "session/manager/BuildingRegistry.h"
#include "session/shop/CashShop.h"
#include "session/storage/StorageService.h"
#include "tests/support/ControlYard.h"
#include "tests/support/InputDriver.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/game/hud/UISceneGameplay.h"
#include "ui/game/shop/UICashShop.h"
#include "ui/game/storage/UICampfireItems.h"
#include "world/buildings/CampFireEntity.h"
#include "world/player/PlayerStorage.h"
#include "world/social/PlayerSocial.h"

using namespace Talvaro;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// A guest with the game's HUD, 150 ms from the host.
class StorageWindows : public testing::Test
{
protected:
	StorageWindows()
	{
		yard.guest.Make("Languages");
		yard.guest.Make("Dialogs");
		// With this fetcher no download reaches a network. The picture test puts its own function
		// in its place.
		yard.guest->Get<ImageDownloader>().fetcher = [](const std::string &) { return std::string(); };
		yard.session.Link() = {.delay = 0.15, .loss = 0.05};
	}

	// The default of 1.2 s is eight times the link's delay, which leaves room for a request, its
	// answer and some repeats after a loss.
	void Wait(float seconds = 1.2f) { yard.session.Run(seconds, 0.05f); }
	UISceneGameplay &Hud() { return *yard.guest.Find<UISceneGameplay>(); }
	std::string TextOf(const std::string &path) { return driver.Find(path).Get<Text>()->GetText(); }
	static std::string Message() { return UISceneGlobal::Singleton()->uiMessageDialog->Description(); }
	// This is the host's own record, which may differ from the guest's windows while messages are
	// still on their way.
	const StorageId &OpenOnHost() { return yard.PlayerOnHost().Storage().currentStorageId; }

	// A building on the host that holds 5 loaves and 20 logs.
	StorageEntity &Build(const std::string &name)
	{
		TestSession::Peer &host = yard.session.Host();
		// The static call below names no peer, so the host has to be the current one for the rest
		// of the function.
		const PeerScope scope(host.App());
		BuildingEntity *prefab = host->content.Template<BuildingEntity>(name);
		// The record names its prefab only by data id, so the prefab is registered before anything
		// is created from it.
		GameInstance::AddBuildingEntities({prefab});
		BuildingSaveData record;
		// The counter keeps the ids apart: a locker and then a stove become "Locker1" and
		// "Stove2".
		record.id = name + std::to_string(++buildingCount);
		record.dataId = prefab->DataId();
		record.currentHp = 100;
		record.position = {2.0f, 0.0f, 2.0f};
		auto &building = dynamic_cast<StorageEntity &>(*host.Manager().Buildings().CreateBuildingEntity(record, false));
		// The order matters: bread takes slot 0 and wood slot 1, and the tests select or move by
		// these indices.
		for (const auto &[item, amount] : {std::pair<const char *, short>{"Bread", 5}, {"Wood", 20}})
			host.Manager().Storages().IncreaseStorageItems(
				StorageService::IdOf(building), CharacterItem::Create(*host->content.Find<BaseItem>(item), 1, amount));
		return building;
	}
	// This only sends the request. The window and the host's record change during the next Wait.
	void Open(const StorageEntity &building) { yard.Player().Storage().RequestOpenStorage(building.GetObjectId(), ""); }

	// The stove has 5 slots, few enough for a test to fill, and burns a log every half second, so
	// that the amount falls noticeably within a wait. The locker's 60 slots are enough to make its
	// list scroll.
	ControlYard yard{
		{.files = {
			 {"Locker.json",
			  R"({"NetworkIdentity": {}, "StorageEntity": {"dataId": 901, "title": "Locker", "canUseByEveryone": true,
			"storage": {"slotLimit": 60}}})"},
			 {"Stove.json",
			  R"({"NetworkIdentity": {}, "CampFireEntity": {"dataId": 902, "canUseByEveryone": true, "storage": {"slotLimit": 5},
			"convertItems": [{"item": {"item": "Wood", "amount": 1}, "isFuel": true, "convertInterval": 0.5}]}})"}}}};
	InputDriver driver{yard.guest};
	int buildingCount = 0;
};

TEST_F(StorageWindows, ShowWhatTheServerHoldsOpen)
{
	StorageEntity &locker = Build("Locker"), &stove = Build("Stove");
	Wait();
	Open(locker);
	Wait();
	EXPECT_EQ(TextOf("BuildingStorage"), "Locker");
	EXPECT_EQ(TextOf("BuildingStorage/Limits/Weight"), "No weight limit");
	EXPECT_EQ(Hud().uiBuildingStorageItems->UsedSlots(), 2);
	auto &slots = *driver.Find("BuildingStorage/Slots").Get<ScrollView>();
	slots.ScrollToBottom();
	ASSERT_GT(slots.ScrollOffset(), 0.0f);

	// The log is emptied here so that the check below sees only what the guest sends from now on.
	// The host opens the player storage by itself, which adds no request.
	yard.requests.clear();
	yard.session.Host().Do([&] { yard.PlayerOnHost().Storage().OpenStorage(StorageType::Player, nullptr); });
	Wait();
	EXPECT_EQ(TextOf("PlayerStorage/Limits/SlotCount"), "Slots 0/40");
	Open(stove);
	Wait();
	// Changing from one window to another must not send a close request as well, because that
	// could reach the host after the new opening and end it.
	EXPECT_THAT(yard.requests, ElementsAre("OpenStorage"));
	EXPECT_FALSE(Hud().uiBuildingStorageItems->IsVisible() || Hud().uiPlayerStorageItems->IsVisible());
	EXPECT_EQ(Hud().uiBuildingCampfireItems->UsedSlots(), 2);
	EXPECT_EQ(OpenOnHost(), StorageService::IdOf(stove));

	// The close request crosses the opening of the locker, and closes that.
	Open(locker);
	// No wait stands between the two calls, so the host gets the close request while the guest
	// doesn't yet show the locker. Both sides must still end with nothing open.
	Hud().uiBuildingCampfireItems->Hide();
	Wait();
	EXPECT_EQ(slots.ScrollOffset(), 0.0f) << "the next chest would look empty";
	EXPECT_EQ(OpenOnHost().storageType, StorageType::None);
	EXPECT_FALSE(Hud().IsStorageDialogVisible());

	Open(stove);
	Wait();
	yard.session.Host().Do([&] { stove.Destroy(); });
	Wait();
	EXPECT_FALSE(Hud().IsStorageDialogVisible());
	// The fire is gone but its window object still exists, so its buttons must not send requests
	// for a building that nobody has.
	yard.requests.clear();
	Hud().uiBuildingCampfireItems->OnClickTurnOn();
	Hud().uiBuildingCampfireItems->Hide();
	EXPECT_THAT(yard.requests, IsEmpty());

	// Without a window the guest couldn't close the storage by hand, so the host must not be left
	// holding it open.
	Hud().uiBuildingStorageItems = nullptr;
	Open(locker);
	Wait();
	EXPECT_EQ(OpenOnHost().storageType, StorageType::None) << "there is no window for it";
}

TEST_F(StorageWindows, TheSelectionSurvivesABurningFire)
{
	StorageEntity &stove = Build("Stove");
	Wait();
	Open(stove);
	Wait();
	UICampfireItems &window = *Hud().uiBuildingCampfireItems;
	// The point is taken before the fire burns, because the later press is aimed at a place on the
	// screen and not at a control.
	const Vector2 lightPoint = driver.CenterOf("CampfireStorage/Light");
	driver.Click("CampfireStorage/Light");
	window.uiCharacterItemContainer->GetAllInChildren<UICharacterItem>().at(1)->OnClickSelect();
	// At a log per half second, 3 s burn about six of the 20 logs. The limit of 18 below leaves a
	// margin for the delay of the link.
	Wait(3.0f);

	ASSERT_TRUE(window.uiItemDialog->IsVisible());
	EXPECT_EQ(window.uiItemDialog->GetItem()->Name(), "Wood");
	EXPECT_LT(window.uiItemDialog->GetCharacterItem()->amount, 18);
	EXPECT_THAT(TextOf("CampfireStorage/Clock/Elapsed"), testing::MatchesRegex("00:00:0[1-3]"));
	// These are 90125 s, or one day and 01:02:05. The clock leaves out the day, and the open last
	// digit allows for the seconds that pass during the wait.
	stove.SetProcessingTime(25 * 3600 + 125);
	Wait();
	EXPECT_THAT(TextOf("CampfireStorage/Clock/Elapsed"), testing::StartsWith("01:02:0"));
	driver.MoveTo(lightPoint); // a double click doesn't put it out again
	driver.Down();
	driver.Up();
	Wait();
	EXPECT_TRUE(window.CampFire()->IsTurnOn());
	driver.Click("CampfireStorage/PutOut");
	Wait();
	EXPECT_FALSE(window.CampFire()->IsTurnOn());

	const Control &light = *driver.Find("CampfireStorage/Light").Get<Control>();
	EXPECT_TRUE(light.IsInteractable());
	// Slot 1 holds the wood, and all that is left of it is taken, so the fire has no fuel and
	// can't be lit again.
	yard.Player().Storage().RequestMoveItemFromStorage(1, window.uiItemDialog->GetCharacterItem()->amount, -1);
	Wait();
	EXPECT_FALSE(light.IsInteractable());
	EXPECT_THAT(TextOf("CampfireStorage/Hint"), testing::StartsWith("It needs fuel first: Wood"));
}

TEST_F(StorageWindows, ThePlayerReadsThatThereIsNoRoom)
{
	StorageEntity &stove = Build("Stove");
	yard.session.Host().Do(
		[&]
		{
			// Bread and wood already take two of the stove's five slots, and three unlike items
			// fill the others.
			for (const char *item : {"Axe", "Dagger", "Helmet"})
				yard.session.Host().Manager().Storages().IncreaseStorageItems(
					StorageService::IdOf(stove), CharacterItem::Create(BaseGameData::MakeDataId(item)));
			ItemList &bag = yard.PlayerOnHost().NonEquipItems();
			// Each slot is overwritten, whatever it held, so that no free one is left in the bag.
			for (int i = 0; i < bag.Count(); ++i)
				bag.Set(i, CharacterItem::Create(BaseGameData::MakeDataId("Pickaxe")));
		});
	Wait();
	Open(stove);
	Wait();
	std::vector<std::string> refusals;
	yard.Player().onRefusal.Add(nullptr, [&](const std::string &text) { refusals.push_back(text); });
	yard.Player().Storage().RequestMoveItemToStorage(0, 1, 2); // they swap
	// Here no slot is named to swap with, so the item needs room of its own and is refused.
	yard.Player().Storage().RequestMoveItemToStorage(0, 1, -1);
	yard.Player().Storage().RequestMoveItemFromStorage(0, 5, -1);
	// There was no wait since the requests, so the refusals come from the guest's own checks and
	// not from an answer of the host.
	EXPECT_THAT(refusals, ElementsAre("No more fits in here.", "You can’t carry any more."));
}

TEST_F(StorageWindows, TwoGuestsShareAFire)
{
	TestSession::Peer &other = yard.Join("Other");
	StorageEntity &locker = Build("Locker"), &stove = Build("Stove");
	// The host's copy has the gold and the fangs at once, so they are there when the guild request
	// arrives.
	yard.session.Host().Do(
		[&]
		{
			yard.PlayerOnHost().SetGold(500);
			IncreaseItems(yard.PlayerOnHost(), CharacterItem::Create(BaseGameData::MakeDataId("WolfFang"), 1, 3));
		});
	yard.Player().Social().RequestCreateGuild("Cooks");
	Wait();
	Open(locker);
	Wait();
	yard.session.Host().Do([&] { yard.PlayerOnHost().Storage().OpenStorage(StorageType::Guild, nullptr); });
	Wait();
	EXPECT_TRUE(Hud().uiGuildStorageItems->IsVisible() && !Hud().uiBuildingStorageItems->IsVisible());
	Open(stove);
	other.Do([&] { other.Player()->Storage().RequestOpenStorage(stove.GetObjectId(), ""); });
	Wait();
	EXPECT_FALSE(Hud().uiGuildStorageItems->IsVisible());

	UICampfireItems &window = *Hud().uiBuildingCampfireItems;
	driver.Click("CampfireStorage/Light");
	// Both clicks come before the host can answer, and the second must not put the fire out again,
	// as the last check shows.
	driver.Click("CampfireStorage/Light");
	window.uiCharacterItemContainer->GetAllInChildren<UICharacterItem>().at(1)->OnClickSelect();
	// The other guest empties slot 0 while this one has selected the wood behind it. The selection
	// has to stay with the wood, although only one slot is still in use.
	other.Do([&] { other.Player()->Storage().RequestMoveItemFromStorage(0, 5, -1); });
	Wait(2.0f);
	EXPECT_EQ(window.UsedSlots(), 1);
	EXPECT_EQ(other.Find<UISceneGameplay>()->uiBuildingCampfireItems->UsedSlots(), 1);
	ASSERT_TRUE(window.uiItemDialog->IsVisible());
	EXPECT_EQ(window.uiItemDialog->GetItem()->Name(), "Wood");
	EXPECT_TRUE(window.CampFire()->IsTurnOn());
}

TEST_F(StorageWindows, ItemsAndGoldGoIntoThePlayersStorage)
{
	yard.session.Host().Do(
		[&]
		{
			BasePlayerCharacterEntity &player = yard.PlayerOnHost();
			player.NonEquipItems().Set(0, CharacterItem::Create(*yard.session.Host()->content.Find<BaseItem>("Bread")));
			player.Storage().OpenStorage(StorageType::Player, nullptr);
		});
	Wait();
	const int gold = yard.Player().Gold();
	const auto slots = driver.Find("BagWindow").GetAllInChildren<UICharacterItem>();
	// The slot is found by the id of its item, so the test doesn't depend on how the window
	// arranges the bag.
	const auto loaf = std::ranges::find_if(
		slots, [&](UICharacterItem *slot)
		{ return slot->GetCharacterItem() && slot->GetCharacterItem()->id == yard.Player().NonEquipItems()[0]->id; });
	ASSERT_NE(loaf, slots.end());
	(*loaf)->Self().SetName("Loaf");
	// The loaf is dropped on the line with the limits, not on a slot, and must still go into the
	// storage.
	driver.Drag("Loaf", "PlayerStorage/Limits");
	driver.Click("PlayerStorage/Bank/Buttons/Deposit");
	UISceneGlobal::Singleton()->uiInputDialog->SetInputFieldText("30");
	UISceneGlobal::Singleton()->uiInputDialog->OnClickConfirm();
	Wait();

	EXPECT_EQ(TextOf("PlayerStorage/Limits/SlotCount"), "Slots 1/40");
	EXPECT_EQ(TextOf("PlayerStorage/Bank/Balance/Amount"), "30");
	EXPECT_EQ(yard.Player().Gold(), gold - 30);
}

TEST_F(StorageWindows, TheShopSellsAfterAskingAndReportsRefusals)
{
	yard.session.Host().Do([&] { yard.PlayerOnHost().SetUserCash(110); });
	const int gold = yard.Player().Gold();
	auto &shop = *yard.guest.Find<UICashShop>();
	shop.Show();
	Wait();
	const auto entries = shop.uiCashShopItemContainer->GetAllInChildren<UICashShopItem>();
	ASSERT_EQ(entries.size(), 5u);
	const auto purse =
		std::ranges::find(entries, "Purse of Gold", [](auto *entry) { return entry->uiTextTitle.GetText(); });
	ASSERT_NE(purse, entries.end());
	(*purse)->OnClickSelect();
	// The purse costs 100: the first round takes the cash from 110 to 10 and adds 150 gold. The
	// second is refused for lack of cash and must change nothing, so both rounds expect the same
	// numbers.
	for (const char *outcome : {"It is yours. Look into your bag.", "You don’t have enough cash."})
	{
		driver.Click("BundleDetails/Buy");
		UISceneGlobal::Singleton()->uiMessageDialog->OnClickYes();
		Wait(2.0f);
		EXPECT_EQ(Message(), outcome);
		EXPECT_EQ(shop.uiTextCash.GetText(), "10");
		EXPECT_EQ(yard.Player().Gold(), gold + 150);
		UISceneGlobal::Singleton()->uiMessageDialog->Hide();
	}

	yard.session.Host().Do([&] { yard.PlayerOnHost().SetUserCash(3); });
	// A timeout brings no balance with it, yet the window has to end up showing the 3 that the
	// host has by now.
	shop.ResponseCashShopBuy(AckResponseCode::Timeout, {});
	Wait();
	EXPECT_EQ(Message(), "The server doesn’t answer.");
	EXPECT_EQ(shop.uiTextCash.GetText(), "3");

	shop.ResponseCashShopBuy(AckResponseCode::Error, {CashShop::BuyError::NotAvailable});
	EXPECT_EQ(Message(), "This service is not available.");

	// Two ids are sent but one entry is expected, since an id without a bundle in the guest's
	// content is skipped.
	shop.ResponseCashShopInfo(AckResponseCode::Success, {{}, 3, {12345, (*purse)->Data()->DataId()}});
	EXPECT_EQ(shop.uiCashShopItemContainer->GetAllInChildren<UICashShopItem>().size(), 1u);
}

TEST_F(StorageWindows, ABundleShowsOnlyThePictureOfItsOwnAddress)
{
	const std::string png = "\x89PNG\r\n\x1a\n";
	// The fetcher holds a share of the flag, so the flag lives as long as a download that may
	// still be waiting on it.
	const auto isSlowAllowed = std::make_shared<std::atomic<bool>>(false);
	yard.guest->Get<ImageDownloader>().fetcher = [=](const std::string &url)
	{
		// This blocks the thread that downloads until the test allows it to go on, so the slow
		// answer can't come before the fast one is asked for.
		if (url.ends_with("slow"))
			isSlowAllowed->wait(false);
		// The address is part of the data, which lets the test tell whose picture has arrived.
		return url.ends_with("text") ? "<html>" : png + url;
	};
	UICashShopItem &entry = *yard.guest.Find<UICashShop>()->uiCashShopItemDialog;
	CashShopItem &bundle = *yard.guest->content.Find<CashShopItem>("AnglersKit");
	const auto show = [&](const char *url)
	{
		bundle.externalIconUrl = url;
		entry.SetData(&bundle);
	};
	// It is a reference to the entry's own pointer, so later checks see each change without asking
	// again.
	const auto &picture = entry.rawImageExternalIcon->GetPicture();

	show("https://example.invalid/slow");
	show("https://example.invalid/fast");
	isSlowAllowed->store(true);
	isSlowAllowed->notify_all();
	// The download takes real time, so frames without game time are run until a picture is there,
	// up to a limit. The wait after it gives the slow picture its chance to replace the right one.
	for (int i = 0; i < 100'000 && !picture; ++i)
		yard.guest.Frame(0.0);
	Wait(0.5f);
	ASSERT_TRUE(picture);
	EXPECT_TRUE(picture->Data().ends_with("fast"));

	show("https://example.invalid/text");
	// Data that is no picture must clear the one shown before and bring back the bundle's ordinary
	// icon.
	Wait(0.5f);
	EXPECT_FALSE(picture);
	EXPECT_TRUE(entry.imageIcon->Self().IsActiveSelf());
	show("");
	EXPECT_FALSE(entry.rawImageExternalIcon->Self().IsActiveSelf());
}

}
