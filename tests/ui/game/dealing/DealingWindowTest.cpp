#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "core/game/BaseGameData.h"
#include "core/language/LanguageManager.h"
#include "tests/support/ControlYard.h"
#include "tests/support/InputDriver.h"
#include "ui/game/dealing/UIDealing.h"
#include "ui/game/dealing/UIDealingRequest.h"

using namespace Talvaro;

namespace
{

// The guest uses the windows; their partner Ada sends requests.
class DealingWindow : public testing::Test
{
protected:
	DealingWindow()
	{
		yard.session.Host().Do(
			[&]
			{
				for (BasePlayerCharacterEntity *player : {&yard.PlayerOnHost(), yard.session.Host().Copy(ada)})
				{
					player->NonEquipItems().Clear();
					IncreaseItems(*player, CharacterItem::Create(player == &yard.PlayerOnHost() ? sword : axe));
					player->SetGold(2000);
				}
			});
		yard.Run(0.2f);
	}

	template <class... Params, class... Args> void AdaSends(bool (PlayerDealing::*request)(Params...), Args... args)
	{
		ada.Do([&] { (ada.Player()->Dealing().*request)(args...); });
		yard.Run(0.2f);
	}
	void AdaAsks() { AdaSends(&PlayerDealing::RequestSendDealingRequest, yard.Player().GetObjectId()); }
	void Click(const std::string &path) { yard.Click(driver.CenterOf(path)); }
	bool IsShown(const std::string &name) { return driver.Find("DealingWindow/" + name).IsActiveSelf(); }
	static std::vector<UICharacterItem *> EntriesOf(SceneObject *container)
	{
		return container->GetAllInChildren<UICharacterItem>();
	}
	Vector2 CenterOf(const Component &widget)
	{
		yard.guest->Get<Ui>().LayoutNow();
		return Vector2(widget.Self().Position());
	}

	const std::int32_t sword = BaseGameData::MakeDataId("Sword"), axe = BaseGameData::MakeDataId("Axe");
	ControlYard yard{{.frameRate = 20.0f}};
	TestSession::Peer &ada = yard.Join("Ada WWWWWWWWWWWW");
	const PeerScope scope{yard.guest.App()};
	InputDriver driver{yard.guest};
	UIDealing &window = *yard.guest.Find<UIDealing>();
	UIDealingRequest &prompt = *yard.guest.Find<UIDealingRequest>();
};

}

TEST_F(DealingWindow, LeadsThroughATrade)
{
	AdaAsks();
	Click("DealingRequest/Buttons/Accept");
	ASSERT_TRUE(window.IsVisible());
	EXPECT_FALSE(prompt.IsVisible());

	const Vector2 table = driver.CenterOf("OwnTable");
	const auto bag = EntriesOf(&driver.Find("BagWindow"));
	const auto inBag =
		std::ranges::find_if(bag, [](UICharacterItem *entry)
							 { return entry->GetInventoryType() == InventoryType::NonEquipItems && entry->GetItem(); });
	ASSERT_NE(inBag, bag.end());
	yard.Pointer(TouchPhase::Began, CenterOf(**inBag));
	for (const TouchPhase phase : {TouchPhase::Moved, TouchPhase::Moved, TouchPhase::Ended})
		yard.Run(0.05f), yard.Pointer(phase, table);
	AdaSends(&PlayerDealing::RequestSetDealingItem, 0, 1);
	AdaSends(&PlayerDealing::RequestSetDealingGold, 1200);
	EXPECT_EQ(window.uiTextAnotherDealingGold.GetText(), "Gold: 1,200");

	// The two offers share one selection.
	const auto own = EntriesOf(window.uiDealingItemsContainer),
			   other = EntriesOf(window.uiAnotherDealingItemsContainer);
	ASSERT_EQ(std::pair(own.size(), other.size()), std::pair(std::size_t{1}, std::size_t{1}));
	yard.Click(CenterOf(*own[0]));
	yard.Click(CenterOf(*other[0]));
	EXPECT_FALSE(own[0]->IsSelected());
	EXPECT_TRUE(other[0]->IsSelected() && window.uiItemDialog->IsVisible());
	EXPECT_EQ(window.uiItemDialog->GetCharacterItem()->dataId, axe);

	Click("DealingWindow/Buttons/Lock");
	EXPECT_FALSE(IsShown("Buttons/Confirm"));
	yard.guest.Make("Languages");
	LanguageManager::ChangeLanguage("KOR");
	yard.Run(0.6f);
	EXPECT_EQ(window.uiTextAnotherDealingGold.GetText(), "골드: 1,200");
	yard.guest->Get<Ui>().LayoutNow();
	EXPECT_EQ(window.Get<LayoutRect>()->Size().x, 540.0f) << "a long name doesn't widen it over the bag";
	EXPECT_EQ(window.GetDealingState(), DealingState::LockDealing);
	AdaSends(&PlayerDealing::RequestLockDealing);
	AdaSends(&PlayerDealing::RequestConfirmDealing);
	EXPECT_TRUE(IsShown("Partner/PartnerConfirmed"));
	Click("DealingWindow/Buttons/Confirm");
	EXPECT_FALSE(window.IsVisible());
	EXPECT_EQ(yard.Player().Gold(), 3200);
	EXPECT_EQ(CountNonEquipItems(yard.Player(), axe), 1);

	// The next trade starts with an empty table.
	AdaAsks();
	prompt.OnClickAccept();
	yard.Run(0.2f);
	EXPECT_TRUE(IsShown("Buttons/Lock") && !IsShown("Partner/PartnerConfirmed"));
	EXPECT_TRUE(EntriesOf(window.uiAnotherDealingItemsContainer).empty());
}

TEST_F(DealingWindow, NeitherPromptNorWindowOutlivesItsCause)
{
	AdaAsks();
	AdaSends(&PlayerDealing::RequestCancelDealing);
	EXPECT_FALSE(prompt.IsVisible());

	AdaAsks();
	GameInstance::Singleton()->dealingRequestDuration = 1.0f;
	yard.Run(0.5f);
	EXPECT_TRUE(prompt.IsVisible());
	yard.Run(0.6f);
	EXPECT_FALSE(prompt.IsVisible());

	prompt.OnClickAccept(); // the host still has the longer duration
	yard.Run(0.2f);
	yard.Press(Key::Escape);
	yard.Press(Key::Escape);
	ASSERT_TRUE(window.IsVisible());
	ada.Do([&] { ada.Manager().Leave(); });
	yard.Run(1.0f);
	EXPECT_FALSE(window.IsVisible());
	EXPECT_TRUE(yard.PlayerOnHost().CanDoActions());
}

TEST_F(DealingWindow, WalkingAwayEndsTheTrade)
{
	AdaAsks();
	prompt.OnClickAccept();
	yard.Run(0.2f);
	ASSERT_TRUE(window.IsVisible() && yard.guest->scenes.Find("BagWindow"));
	yard.session.Host().Do([&] { yard.PlayerOnHost().Teleport({0.0f, 0.0f, 15.0f}); });
	yard.Run(1.0f);
	EXPECT_FALSE(window.IsVisible() || yard.guest->scenes.Find("BagWindow"));
	EXPECT_TRUE(yard.PlayerOnHost().CanDoActions());
	yard.session.Host().Do([&] { EXPECT_TRUE(yard.session.Host().Copy(ada)->CanDoActions()); });
}
