#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "control/input/InputManager.h"
#include "control/input/InputStateManager.h"
#include "engine/ui/input/Input.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

TEST(InputManager, ReportsSimulatedEdgesInTheNextFrameAndOnlyInMobileMode)
{
	TestPeer peer;
	InputManager::SetButtonDown("Jump");
	InputManager::SetAxis("Horizontal", -0.01f);
	EXPECT_FALSE(InputManager::GetButton("Jump"));
	EXPECT_EQ(InputManager::GetAxis("Horizontal", false), 0.0f);

	InputManager::SetUseMobileInputOnNonMobile(true);
	EXPECT_EQ(InputManager::GetAxis("Horizontal", false), -0.01f);
	EXPECT_EQ(InputManager::GetAxis("Horizontal", true), -1.0f);
	std::string downs;
	for (int frame = 0; frame < 3; ++frame, peer.Frame())
	{
		InputManager::SetButtonDown("Jump"); // no new press while it is held
		EXPECT_TRUE(InputManager::GetButton("Jump"));
		downs += InputManager::GetButtonDown("Jump") ? 'D' : '-';
	}
	EXPECT_EQ(downs, "-D-");
}

TEST(InputManager, ExtraKeysAddToTheBindings)
{
	RegisterAllClasses();
	TestPeer peer({{"InputBindings.json", R"({"class": "InputBindings", "buttons": {"Attack": ["Q"]}})"},
				   {"Keys.json", R"({"InputSettingManager": {"settings": [
						{"keyName": "Attack", "keyCode": "F"}, {"keyName": "Attack", "keyCode": "G"}]}})"}});
	peer.Make("Keys");
	EXPECT_TRUE(peer.Make("Keys").IsDestroyed());
	for (const Key key : {Key::Q, Key::F, Key::G, Key::H})
	{
		peer->Get<Input>().FeedKey(key, true);
		peer.Frame();
		EXPECT_EQ(InputManager::GetButtonDown("Attack"), key != Key::H);
		EXPECT_FALSE(InputManager::GetButton("Unknown"));
		peer->Get<Input>().FeedKey(key, false);
		peer.Frame();
		EXPECT_EQ(InputManager::GetButtonUp("Attack"), key != Key::H);
	}
}

TEST(InputStateManager, TellsTapsFromHolds)
{
	// One letter per frame of 0.25 s. Input: down, up, tap (both). Flags: Press, pressed (=), Release, Hold.
	const struct
	{
		const char *what;
		bool isSimulated;
		std::string input, flags;
	} cases[] = {
		{"a tap", false, "d.u..", "P=R.."},
		{"a tap within one frame", false, "t...", "PR.."},
		{"a hold reports no release", false, "d......u.du", "P===H....PR"},
		{"let go as the hold is reached", false, "d...u...", "P===H..."},
		{"an on-screen tap within one frame", true, "t...", ".PR."},
		{"an on-screen hold reports no release", true, "d......u...", "=P==H......"},
	};
	for (const auto &c : cases)
	{
		TestPeer peer;
		InputManager::SetUseMobileInputOnNonMobile(true);
		InputStateManager tracker = c.isSimulated ? InputStateManager("Activate") : InputStateManager(Key::E);
		Input &input = peer->Get<Input>();
		std::string flags;
		for (const char step : c.input)
		{
			const bool goesDown = step == 'd' || step == 't', goesUp = step == 'u' || step == 't';
			if (goesDown)
				input.FeedKey(Key::E, true);
			if (goesUp)
				input.FeedKey(Key::E, false);
			peer.Frame();
			if (goesDown)
				InputManager::SetButtonDown("Activate");
			if (goesUp)
				InputManager::SetButtonUp("Activate");
			tracker.OnUpdate(0.25f);
			flags += tracker.IsHold()      ? 'H'
					 : tracker.IsPress()   ? 'P'
					 : tracker.IsRelease() ? 'R'
					 : tracker.IsPressed() ? '='
										   : '.';
			tracker.OnLateUpdate();
		}
		EXPECT_EQ(flags, c.flags) << c.what;
	}
}

}
