/*
 * Plays one character on several connected peers in one process and checks that all of them see
 * and hear the same. Code for a peer runs inside its Do, session.Run moves all peers on together,
 * and Copy gives a peer's own instance of another peer's character. Actions start at the owner or
 * at the host and are then compared on the copies. Time must pass between an action and its check,
 * since the news has to cross the link first.
 */
#include "character/records/CharacterSkill.h"
#include "core/items/ItemAs.h"
#include "engine/visual/audio/SoundSource.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "tests/model/support/ModelPeer.h"
#include "tests/support/TestSession.h"

namespace Talvaro
{

namespace
{

// One clip on a character's action layer, and how far it got.
struct PlayedClip
{
	std::string name;
	// The last sampled time divided by the clip's length, so close to 1 for a clip that was played
	// out.
	float progress = 0.0f;
};

Animator &AnimatorOf(const BaseGameEntity &entity)
{
	return *entity.GetInChildren<Animator>(true);
}

}

TEST(NetworkedModels, EveryPeerPlaysTheSameActionsToTheirEndOverABadLink)
{
	TestSession session;
	auto &host = session.Host(), &guest = session.Join("Ada");
	session.Join("Ben");
	for (const auto &peer : session.Peers())
		(*peer)->Get<AnimationSystem>().computesPoses = true;
	BasePlayerCharacterEntity &onServer = *host.Copy(guest);
	const int fireBolt = host->content.Find<BaseSkill>("FireBolt")->DataId();
	// The skill is added on the host alone. The second that follows, still on a good link, lets
	// the guest learn of it before it asks to cast.
	host.Do([&] { onServer.Skills().Add(CharacterSkill::Create(fireBolt, 1)); });
	session.Run(1.0f, 0.05f);
	session.Link() = {.delay = 0.15, .jitter = 0.04, .loss = 0.05};

	// One list for each peer, in the order of session.Peers(): the host and two guests. The first
	// list is the measure for the others.
	std::vector<std::vector<PlayedClip>> played(3);
	// Calls eachFrame on the guest 30 times a second and samples the guest's character on each
	// peer after every step.
	const auto run = [&](
						 float seconds, const std::function<void()> &eachFrame = [] {})
	{
		for (int frame = 0; frame < std::lround(seconds * 30.0f); ++frame)
		{
			guest.Do(eachFrame);
			session.Run(1.0f / 30.0f, 1.0f / 30.0f);
			for (std::size_t i = 0; i < played.size(); ++i)
			{
				const Animator &animator = AnimatorOf(*session.Peers()[i]->Copy(guest));
				const AnimationClip *clip = animator.CurrentClip(ActionLayer);
				if (!clip)
					continue;
				const float progress = animator.CurrentTime(ActionLayer) / clip->length;
				// A new entry starts with another name or when progress falls. The same blow
				// struck twice reads 0.95 and then 0.02, which makes two entries; without the
				// second test they would merge into one.
				if (played[i].empty() || played[i].back().name != clip->name || progress < played[i].back().progress)
					played[i].push_back({clip->name});
				played[i].back().progress = progress;
			}
		}
	};
	// At rest means that the action layer is empty on every peer, so the base layer shows through.
	const auto expectAtRest = [&](const char *clip)
	{
		for (const auto &peer : session.Peers())
		{
			EXPECT_EQ(ClipOn(AnimatorOf(*peer->Copy(guest)), ActionLayer), "");
			EXPECT_EQ(ClipOn(AnimatorOf(*peer->Copy(guest)), BaseLayer), clip);
		}
	};
	const auto attack = [&] { guest.Player()->AttackComponent().RequestAttack(false); };
	const auto cast = [&] { guest.Player()->SkillComponent().RequestUseSkill(fireBolt, false); };

	run(6.0f, attack);
	// Without the owner's round trip between them, as a host or a monster strikes.
	run(30.0f, [&] { host.Do([&] { onServer.AttackComponent().NetFuncAttack(false); }); });
	run(2.0f);
	// Taken after two quiet seconds, so the last blow has ended. It is also the index of the first
	// cast in each list.
	const std::size_t blows = played[0].size();
	EXPECT_GE(blows, 25u);
	guest.Do(cast);
	run(0.9f);
	host.Do(
		[&]
		{
			// The cast is broken off after 0.9 seconds and another starts at once from the host.
			// Each peer must drop the first and still play the second with its release.
			onServer.SkillComponent().InterruptCastingSkill();
			onServer.SkillComponent().RequestPlaySkillAnimation(false, 0, fireBolt, 1);
		});
	run(4.0f);
	expectAtRest("Guard");
	for (const auto &clips : played)
	{
		ASSERT_EQ(clips.size(), blows + 3) << "the blows, two casts and one release";
		for (std::size_t i = 0; i < clips.size(); ++i)
		{
			EXPECT_EQ(clips[i].name, played[0][i].name);
			// Sampling misses the very end: in a clip of half a second one frame is 1/15, so the
			// last sample may be as low as 0.93.
			if (i != blows)                              // the interrupted cast
				EXPECT_GT(clips[i].progress, 0.9f) << i; // sampled 30 times a second
		}
	}

	host.Do([&] { onServer.Mount(ItemAs<IMountItem>(host->content.Find<BaseItem>("HorseReins"))->MountEntity()); });
	run(1.5f);
	expectAtRest("Ride");
	host.Do(
		[&]
		{
			// The weapon changes while the rider sits. The stance after getting off shows that the
			// change was not lost on the way.
			onServer.SetEquipWeapons(std::make_shared<EquipWeapons>(
				EquipWeapons{CharacterItem::Create(*host->content.Find<BaseItem>("Axe"))}));
		});
	run(1.0f);
	guest.Do([&] { guest.Player()->RequestExitVehicle(); });
	run(3.0f);
	expectAtRest("AxeStance");

	CharacterModelManager &manager = guest.Player()->ModelManager();
	const Animator &arms = *guest.Do([&] { return manager.InstantiateFpsModel(SceneObject::Make(*guest, "Camera")); })
								->GetInChildren<Animator>(true);
	guest.Do([&] { manager.SetIsFps(true); });
	guest.Do(attack);
	ASSERT_TRUE(session.RunUntil([&] { return ClipOn(arms, 0) == "ViewCleave"; }, 2.0f));
	// Leaves the first-person view in the middle of a blow. The body must come to rest, and the
	// arms must be back in their stance when they are shown again instead of going on with the old
	// blow.
	guest.Do([&] { manager.SetIsFps(false); });
	run(2.0f);
	expectAtRest("AxeStance");
	guest.Do([&] { manager.SetIsFps(true); });
	run(0.1f);
	EXPECT_EQ(ClipOn(arms, 0), "ViewTwoHands");
}

TEST(NetworkedModels, StepsAndDeathAreHeardAndThePitchIsSeen)
{
	TestSession session;
	auto &host = session.Host(), &guest = session.Join();
	guest->Get<AnimationSystem>().computesPoses = true;
	session.Run(1.0f);
	const BasePlayerCharacterEntity &seen = *guest.Copy(host);
	const SoundSource &steps = *seen.Self().Child("Steps")->Get<SoundSource>(),
					  &voice = *seen.Self().Child("Voice")->Get<SoundSource>();
	EXPECT_EQ(steps.PlayCount(), 0u);
	for (int frame = 0; frame < 120; ++frame)
	{
		// The input is repeated every frame for 120 frames, or 2 seconds. About six steps are
		// expected, one each third of a second, with one more or less allowed.
		host.Do([&] { host.Player()->KeyMovement(Forward, MovementState::Forward); });
		session.Run(1.0f / 60.0f);
	}
	EXPECT_NEAR(steps.PlayCount(), 6, 1);
	EXPECT_TRUE(steps.clip);

	host.Do([&] { host.Player()->KeyMovement(Zero, MovementState::None); });
	session.Run(1.0f);
	const SceneObject &hand = *seen.Self().FindDescendant("RightHand");
	// Measured after a second of standing still, so the arm swing of walking can't pass for a
	// change of aim.
	const float level = hand.Position().y;
	// 320 is the same as -40 degrees, which points up.
	host.Do([&] { host.Player()->SetPitch(320.0f); });
	session.Run(0.5f);
	EXPECT_GT(hand.Position().y, level + 0.03f) << "they aim up";

	host.Do([&] { host.Player()->SetCurrentHp(0); });
	session.Run(1.0f);
	// Exactly one: the death must be heard on the guest, and not again with later updates.
	EXPECT_EQ(voice.PlayCount(), 1u);
}

TEST(NetworkedModels, RootMotionMovesAnEntityOnceOnEveryPeer)
{
	TestSession session(
		{.player = "Creeper",
		 .files = {{"SlugClips.json", R"({"class": "AnimationSet", "clips": {"Creep": {"length": 1, "keys": [
			{"time": 0}, {"time": 1, "ease": "Linear", "RootMotion": [0, 0, 2]}]}}})"},
				   {"Slug.json", R"({"class": "CharacterRig", "clips": "SlugClips", "joints": [{"name": "Body"}]})"},
				   {"Creeping.json",
					R"({"class": "AnimatorController", "layers": [{"defaultState": "A", "states": {"A": "Creep"}}]})"},
				   {"Creeper.json", R"({"from": "HumanMale", "SkinnedRenderer": {"rig": "Slug"},
			"Animator": {"controller": "Creeping", "applyRootMotion": true}})"}}});
	auto &host = session.Host(), &guest = session.Join();
	session.Run(1.0f);
	// Once the host owns the mover and once a guest does, since the motion takes a different way
	// to the others in each case.
	for (const auto *owner : {&host, &guest})
	{
		const Vector3 start = owner->Player()->Position();
		session.Run(3.0f);
		const Vector3 end = owner->Player()->Position();
		// The clip moves 2 units a second, so 3 seconds give 6; applied twice it would be 12. The
		// copies may trail by 0.6, which is 0.3 seconds of the way.
		EXPECT_NEAR(Distance(start, end), 6.0f, 0.2f);
		for (const auto &peer : session.Peers())
			EXPECT_LT(Distance(peer->Copy(*owner)->Position(), end), 0.6f);
	}
}
}
