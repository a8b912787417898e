/*
 * Tests which sounds SoundPlayer gives a voice to, depending on their distance, their category's
 * limit and the state of their source in the scene. The fixture makes a peer with a camera, and a
 * player on top of it. Sounds start through the AudioSystem or a SoundSource and are watched
 * through VoiceCount. Peer and player have to advance together, which Run does in steps of 0.02
 * seconds.
 */
#include "engine/client/audio/SoundPlayer.h"

#include <cstdlib>

#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/visual/RegisterVisual.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/Camera.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

const TestPeer::Files files = {
	{"Fight.json",
	 R"({"class": "SoundCategory", "minDistance": 2, "maxDistance": 40, "maxVoices": 2, "variations": 4})"},
	{"Emitter.json", R"({"class": "SoundCategory", "minDistance": 2, "maxDistance": 20, "maxVoices": 1})"},
	{"HitWood.json", R"({"class": "SoundClip", "category": "Fight", "length": 0.3})"},
	{"Campfire.json", R"({"class": "SoundClip", "category": "Emitter", "loop": 14})"},
	{"MusicNight.json", R"({"class": "SoundClip", "length": 74})"},
	{"Lost.json", R"({"class": "SoundClip", "category": "Fight"})"},
	{"Fire.json", R"({"SoundSource": "Campfire"})"},
	{"Music.json", R"({"SoundSource": "MusicNight"})"},
};

// Uses OpenAL's null device, which consumes audio in real time without output.
struct SoundPlayerTest : testing::Test
{
	SoundPlayerTest()
	{
		// OpenAL Soft reads this variable when it starts up, so it must be set before the player
		// is made.
		setenv("ALSOFT_DRIVERS", "null", 1);
		peer.Make<Camera>();
		player = std::make_unique<SoundPlayer>(*peer, SOUND_FOLDER);
	}
	void Run(float seconds)
	{
		for (float time = 0.0f; time < seconds; time += 0.02f)
		{
			peer.Frame(0.02);
			player->Update(0.02f);
		}
	}
	// Long sounds load asynchronously.
	void WaitForVoice()
	{
		// Loading takes real time, not frame time, hence the sleep. After 200 tries, about 2
		// seconds, it gives up, so a sound that doesn't load fails the test instead of blocking
		// it.
		for (int i = 0; i < 200 && player->VoiceCount() == 0; ++i)
		{
			Run(0.02f);
			std::this_thread::sleep_for(std::chrono::milliseconds(10));
		}
	}

	// The comma operator registers the visual classes before the peer is built. The player uses
	// the peer, so it is declared after it and destroyed first.
	TestPeer peer = (RegisterVisual(), TestPeer(files));
	std::unique_ptr<SoundPlayer> player;
};

}

TEST_F(SoundPlayerTest, StealsTheFarthestVoiceAtTheCategoryLimit)
{
	AudioSystem &audio = peer->Get<AudioSystem>();
	SoundClip *hit = peer->content.Find<SoundClip>("HitWood");
	audio.PlayAt(hit, {0.0f, 0.0f, 100.0f});
	EXPECT_EQ(player->VoiceCount(), 0u) << "too far away";
	// The category allows 2 voices. The sounds at 10 and 5 take them, and the one at 20 is farther
	// away than both, so it gets none.
	for (const float distance : {10.0f, 5.0f, 20.0f})
		audio.PlayAt(hit, {0.0f, 0.0f, distance});
	EXPECT_EQ(player->VoiceCount(), 2u);
	// The distances fall from 4 to 2.05, so each sound is nearer than those before it and
	// displaces one. That leaves 2 audible voices and 40 that are fading out.
	for (int i = 0; i < 40; ++i) // each ends one that is farther away, which no longer counts towards the 32
		audio.PlayAt(hit, {0.0f, 0.0f, 4.0f - 0.05f * static_cast<float>(i)});
	Run(0.1f);
	EXPECT_EQ(player->VoiceCount(), 42u) << "silent, but deleted at once they would click";
	Run(0.1f);
	EXPECT_EQ(player->VoiceCount(), 2u);
	audio.Play(peer->content.Find<SoundClip>("Lost")); // there is no such file
	EXPECT_EQ(player->VoiceCount(), 2u);
}

TEST_F(SoundPlayerTest, LoopsFollowTheirSources)
{
	auto &near = peer.Make<SoundSource>("Fire"), &far = peer.Make<SoundSource>("Fire");
	near.SetPosition({0.0f, 0.0f, 3.0f});
	far.SetPosition({0.0f, 0.0f, 9.0f});
	WaitForVoice();
	Run(0.2f);
	EXPECT_EQ(player->VoiceCount(), 1u) << "one fire at a time";
	// Both fires are now 3 away, on opposite sides. If the voice kept changing between them, the
	// ones fading out would raise the count.
	far.SetPosition({0.0f, 0.0f, -3.0f});
	Run(0.2f);
	EXPECT_EQ(player->VoiceCount(), 1u) << "at the same distance they don't take turns";
	near.Self().Destroy();
	Run(0.2f);
	EXPECT_EQ(player->VoiceCount(), 1u) << "the other one takes over";
	far.Self().SetActive(false);
	Run(0.2f);
	EXPECT_EQ(player->VoiceCount(), 0u);
}

TEST_F(SoundPlayerTest, MusicStartsOnceLoaded)
{
	peer.Make("Music");
	WaitForVoice();
	EXPECT_EQ(player->VoiceCount(), 1u);
}
