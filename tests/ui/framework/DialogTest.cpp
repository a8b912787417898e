/*
 * Drives the shared message and input dialogs and the loading overlay through simulated keys,
 * clicks and pastes, then checks what the callbacks received and what stayed on screen. The
 * fixture supplies the running peer, the input driver and Message(), which reads the message
 * dialog's text. Callbacks write into locals captured by reference, so each test shows a dialog,
 * answers it and compares the local afterwards. The overlay test advances time in steps to catch
 * two loads overlapping.
 */
#include <gmock/gmock.h>

#include "engine/net/transport/Transport.h"
#include "tests/ui/UiFixture.h"
#include "ui/framework/dialogs/UISceneLoading.h"

namespace Talvaro
{

namespace
{

struct DialogTest : UiFixture
{
	SceneObject &asker = SceneObject::Make(*peer, "Asker");
	UIInputDialog &input = *UISceneGlobal::Singleton()->uiInputDialog;

	// Empties the field first, because pasting an empty clipboard could not remove a default
	// amount.
	void Paste(const std::string &text)
	{
		driver.Press(Key::A, Key::LeftControl);
		driver.Press(Key::Backspace);
		peer->Get<Input>().SetClipboard(text);
		driver.Press(Key::V, Key::LeftControl);
	}
};

}

TEST_F(DialogTest, AQuestionIsAnsweredOnce)
{
	int yes = 0;
	// The question is replaced before it is answered, so its callback must never run: a sum of 100
	// or 101 would betray it.
	UISceneGlobal::ShowConfirmDialog(asker, "First", "Replaced", [&] { yes += 100; });
	UISceneGlobal::ShowConfirmDialog(asker, "Second", "Really?", [&] { ++yes; });
	driver.Click("MessageDialog/Yes");
	EXPECT_EQ(yes, 1);
	EXPECT_FALSE(UISceneGlobal::IsAnyDialogVisible());

	UISceneGlobal::ShowConfirmDialog(asker, "Third", "Really?", [&] { ++yes; });
	driver.Press(Key::Escape);
	EXPECT_EQ(Message(), "");
	UISceneGlobal::ShowConfirmDialog(asker, "Fourth", "Really?", [&] { ++yes; });
	peer->scenes.LoadNow("Blank");
	driver.Press(Key::Return);
	EXPECT_EQ(yes, 1) << "the asker went with its scene";
	EXPECT_EQ(Message(), "");
}

TEST_F(DialogTest, AQuickClickThatClosesADialogDoesNotReachTheWorld)
{
	UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_INVALID_DATA);
	driver.PointAt("MessageDialog/Okay");
	// The press is fed directly, with no frame requested before the release, so the click is over
	// at once. The dialog has closed by the time the UI is asked whether it still claims that
	// point.
	peer->Get<Input>().FeedKey(Key::MouseLeft, true);
	driver.Up();
	EXPECT_EQ(Message(), "");
	EXPECT_TRUE(peer->Get<Ui>().IsSecondTap(peer->Get<Input>().PointerPosition()));
}

TEST_F(DialogTest, AQuickClickThatShrinksADialogDoesNotReachTheWorld)
{
	// Twelve line breaks make the dialog tall. The callback swaps in a short message, so the
	// dialog shrinks away from the pointer while staying open.
	UISceneGlobal::ShowMessageDialog(*UISceneGlobal::Singleton(),
									 {.description = std::string(12, '\n') + "Long", .onClickOkay = [] {
										  UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_INVALID_DATA);
									  }});
	driver.PointAt("MessageDialog/Okay");
	peer->Get<Input>().FeedKey(Key::MouseLeft, true);
	driver.Up();
	EXPECT_TRUE(peer->Get<Ui>().IsSecondTap(peer->Get<Input>().PointerPosition()));
}

TEST_F(DialogTest, AMessageFromACallbackStaysOpen)
{
	// The callback reuses the dialog that is being answered. If the dialog closed itself after the
	// callback, the new message would vanish with it.
	UISceneGlobal::ShowConfirmDialog(
		asker, "Leave", "Really?",
		[] { UISceneGlobal::ShowDisconnectDialog({DisconnectReason::DisconnectPeerCalled}); });
	driver.Press(Key::Return);
	EXPECT_EQ(Message(), "You were removed from the server.");
}

TEST_F(DialogTest, AmountsAreClampedOrRefused)
{
	const struct
	{
		const char *pasted;
		// An empty answer means refused: no callback, the dialog stays open and the error shows.
		// With min 5 above max 3, the maximum wins and 1 becomes 3. 4294967297 is 2^32 + 1, which
		// would pass as 1 if it were cut to 32 bits.
		std::optional<int> min, max, answer;
	} cases[] = {
		{"5", 1, 10, 5}, {"25", 1, 10, 10}, {"0", 1, 10, 1},  {"-7", 1, 10, 1},          {"-7", {}, {}, -7},
		{"1", 5, 3, 1},  {"", 1, 10, {}},   {"-", 1, 10, {}}, {"4294967297", 1, 10, {}}, {"abc", 1, 10, {}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.pasted);
		std::optional<int> answer;
		UISceneGlobal::ShowInputDialog(
			asker,
			IntegerInput{.onConfirm = [&](int amount) { answer = amount; }, .minAmount = c.min, .maxAmount = c.max});
		Paste(c.pasted);
		driver.Press(Key::Return);
		EXPECT_EQ(answer, c.answer);
		EXPECT_EQ(input.IsVisible(), !c.answer);
		EXPECT_EQ(input.uiTextError.GetObject()->IsActive(), !c.answer);
	}

	float decimal = 0.0f;
	UISceneGlobal::ShowInputDialog(asker,
								   DecimalInput{.onConfirm = [&](float value) { decimal = value; }, .maxAmount = 2.5f});
	Paste("7.25");
	driver.Click("InputDialog/Confirm");
	EXPECT_EQ(decimal, 2.5f);
}

TEST_F(DialogTest, OneFormLeavesNothingToTheNext)
{
	std::string password;
	UISceneGlobal::ShowInputDialog(asker, IntegerInput{.minAmount = 1, .maxAmount = 7});
	// The earlier range of 1 to 7 must not clamp the PIN, and its limit of 6 characters must not
	// cut the 8 digits of the next default.
	UISceneGlobal::ShowPasswordDialog(asker, {.onConfirm = [&](const std::string &text) { password = text; },
											  .contentType = ContentType::Pin,
											  .characterLimit = 6});
	driver.Type("12345678");
	driver.Press(Key::Return);
	EXPECT_EQ(password, "123456");
	UISceneGlobal::ShowInputDialog(asker, IntegerInput{.defaultAmount = 12345678});
	EXPECT_EQ(input.InputFieldText(), "12345678");
}

TEST_F(DialogTest, OnlyTheNewestLoadHidesTheOverlay)
{
	UISceneLoading &overlay = *UISceneLoading::Singleton();
	const Routine missing = overlay.LoadScene("Nowhere");
	EXPECT_EQ(overlay.uiTextProgress.GetText(), "0.00%");
	peer.Frames(5);
	EXPECT_TRUE(missing.IsDone());
	EXPECT_FALSE(overlay.rootObject->IsActive());

	// "Start" brings second copies of all persistent objects.
	peer->clock.SetScale(0.0f);
	const Routine first = overlay.LoadScene("Start");
	peer.Run(0.2);
	EXPECT_EQ(overlay.uiTextProgress.GetText(), "100.00%");
	// Starts 0.2 s after the first load. At 0.4 s the first is done but must leave the overlay up
	// for this one, which ends by 0.6 s. The clock's scale is zero, so these waits cannot rely on
	// scaled time.
	const Routine second = overlay.LoadScene("Blank");
	peer.Run(0.2);
	EXPECT_TRUE(first.IsDone());
	EXPECT_TRUE(overlay.rootObject->IsActive());
	peer.Run(0.2);
	EXPECT_TRUE(second.IsDone());
	EXPECT_FALSE(overlay.rootObject->IsActive());
	EXPECT_EQ(peer->scenes.All<UISceneGlobal>().size(), 1u);
	EXPECT_EQ(UISceneLoading::Singleton(), &overlay);
}

}
