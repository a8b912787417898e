#include <numeric>

#include "core/items/IItem.h"
#include "engine/visual/animation/AnimationPlayer.h"
#include "engine/visual/shapes/ShapeRenderer.h"
#include "model/equipment/BaseEquipmentEntity.h"
#include "tests/model/support/ModelPeer.h"

namespace Talvaro
{

namespace
{

using Triggers = std::vector<float>;

// Everything that combat can ask a model about the game's weapon types and skills.
std::vector<std::pair<Triggers, float>> AllTimings(ModelPeer &peer, const std::string &name)
{
	const PeerScope scope(*peer);
	auto &model = peer.Make<BaseCharacterModel>(name);
	model.SetEquipWeapons({peer.Item("Bow"), peer.Item("")});
	peer.Frames(3);
	std::vector<std::pair<Triggers, float>> timings;
	Triggers triggers;
	float total = 0.0f;
	const auto note = [&](bool exists) { return exists && (timings.emplace_back(triggers, total), true); };
	for (const WeaponType *type : peer->content.All<WeaponType>())
	{
		for (int i = 0; note(model.GetRightHandAttackAnimation(type->DataId(), i, triggers, total));)
			++i;
		EXPECT_TRUE(note(model.GetLeftHandAttackAnimation(type->DataId(), 0, triggers, total)));
		note(model.GetRightHandReloadAnimation(*type, triggers, total) && total > 0.0f); // animals have none
	}
	for (const BaseSkill *skill : peer->content.All<BaseSkill>())
		note(model.GetSkillActivateAnimation(*skill, triggers, total));
	return timings;
}

// The same wolf on each back end: "Bite" lasts 0.95 s, then 0.25 s without a clip.
const TestPeer::Files backEnds = []
{
	const std::string bite = R"({"clip": "Wolf.Bite", "triggerDurationRate": 0.4, "extraDuration": 0.25})";
	const std::string pause = R"({"durationType": "ByFixValue", "fixDurationValue": 1})";
	const std::string set =
		R"("defaultAnimations": {"idleClip": "Wolf.Idle", "moveClip": "Wolf.Run", "deadClip": "Wolf.Die",
		"skillCastClip": "Wolf.Howl", "rightHandAttackAnimations": [)" +
		bite + R"(], "skillActivateAnimation": )" + pause + "}";
	const std::string flat = R"("defaultSkillCastClip": "Wolf.Howl", "defaultAttackAnimations": [)" + bite + "]";
	const std::string rig = R"({"SkinnedRenderer": {"rig": "Wolf"}, )", player = rig + R"("AnimationPlayer": {}, )";
	return TestPeer::Files{
		{"ByAnimator.json",
		 rig + R"("Animator": "FirstPerson", "AnimatorCharacterModel": {"animator": "this", )" + set + "}}"},
		{"ByClips.json", player + R"("AnimationCharacterModel": {"legacyAnimation": "this", )" + set + "}}"},
		{"NamedClips.json",
		 R"({"class": "AnimatorController", "parameters": {"DoAction": "Bool", "IsCastingSkill": "Bool"},
			"layers": [{"defaultState": "Idle", "states": {"Idle": "Idle", "Action": "Hurt", "Cast": "Walk"}, "transitions": [
				{"to": "Action", "when": ["DoAction"]}, {"to": "Cast", "when": ["IsCastingSkill"]}, {"to": "Idle"}]}]})"},
		{"AllInOneAnimator.json", rig + R"("Animator": "NamedClips", "CharacterModel": {"animator": "this",
			"defaultAnimatorData": {"actionClip": "Wolf.Hurt", "castSkillClip": "Wolf.Walk"}, )" +
									  flat + "}}"},
		{"AllInOneClips.json", player +
								   R"("CharacterModel": {"animatorType": "LegacyAnimtion", "legacyAnimation": "this",
			"legacyAnimationData": {"idleClip": "Wolf.Idle"}, )" +
								   flat + "}}"}};
}();

std::string Playing(const BaseCharacterModel &model)
{
	if (const auto *player = model.Get<AnimationPlayer>())
		return player->GetClip(player->CurrentName())->name;
	return ClipOn(*model.Get<Animator>(), 0);
}

}

TEST(ActionTiming, IsTheSameWithAndWithoutGraphics)
{
	ModelPeer client, server;
	server->Get<AnimationSystem>().computesPoses = false;
	for (const char *name : {"HumanMaleModel", "MarshFemaleModel", "WolfModel", "BoarModel", "TowerModel"})
	{
		SCOPED_TRACE(name);
		const auto timings = AllTimings(server, name);
		EXPECT_EQ(timings, AllTimings(client, name));
		for (const auto &[triggers, total] : timings)
		{
			EXPECT_GT(triggers.front(), 0.0f);
			EXPECT_LT(std::accumulate(triggers.begin(), triggers.end(), 0.0f), total);
		}
	}
	const PeerScope scope(*server);
	EXPECT_TRUE(server.Find<SkinnedRenderer>()->SkinningMatrices().empty()) << "a server computes no poses";
}

TEST(ActionTiming, WeaponIsFarthestForwardAtEachTrigger)
{
	ModelPeer peer;
	constexpr float step = 1.0f / 60.0f;
	for (const std::string name : {"", "Sword", "Dagger", "Greatsword", "Axe", "Bow", "Rifle", "FishingRod"})
	{
		auto &model = peer.Make<BaseCharacterModel>("HumanMaleModel");
		const auto weapon = peer.Item(name);
		model.SetEquipWeapons({weapon, peer.Item("")});
		const int type = name.empty() ? 0 : weapon->GetWeaponItem()->GetWeaponType()->DataId();
		const SceneObject &right = *model.Self().FindDescendant("RightHand"),
						  &left = *model.Self().FindDescendant("LeftHand");
		const auto *mesh = right.GetInChildren<ShapeRenderer>();
		const float length = mesh ? mesh->GetShape()->Mesh().ComputeBounds().high.z : 0.0f;
		Triggers triggers;
		float total = 0.0f;
		for (int index = 0; model.GetRightHandAttackAnimation(type, index, triggers, total); ++index)
		{
			SCOPED_TRACE(name + " attack " + std::to_string(index));
			peer.Run(0.3f);
			model.PlayActionAnimation(AnimActionType::AttackRightHand, type, index, total); // one attack a second
			std::vector<float> reach;
			for (int frame = 0; frame < 60; ++frame)
			{
				reach.push_back(mesh ? right.ToWorld(Forward * length).z
									 : std::max(left.Position().z, right.Position().z));
				peer.Frame(step);
			}
			float time = 0.0f;
			for (std::size_t hit = 0; hit < triggers.size(); ++hit)
			{
				const auto at = [&](float seconds) { return reach.begin() + std::lround(seconds / step); };
				const auto from = at(hit == 0 ? 0.0f : time + triggers[hit] / total / 2.0f);
				time += triggers[hit] / total;
				const auto to = hit + 1 < triggers.size() ? at(time + triggers[hit + 1] / total / 2.0f) : reach.end();
				// Within 3 cm, because a bow or rifle is held out all the time.
				EXPECT_GT(*std::max_element(at(time - 0.05f), at(time + 0.05f) + 1),
						  *std::max_element(from, to) - 0.03f);
			}
		}
		model.Self().Destroy();
	}
}

TEST(ActionTiming, LookupsFallBackToTheDefaults)
{
	ModelPeer peer;
	auto &model = peer.Make<BaseRemakeCharacterModel>("HumanMaleModel");
	WeaponType *swords = peer->content.Find<WeaponType>("Swords"), *axes = peer->content.Find<WeaponType>("Axes");
	WeaponAnimations &later = model.weaponAnimations.Edit().emplace_back();
	later.weaponType = axes;
	later.rightHandAttackAnimations.emplace();
	later.rightHandReloadAnimation.durationType = AnimationDurationType::ByFixValue;
	later.rightHandReloadAnimation.fixDurationValue = 9.0f;

	Triggers triggers;
	float total = 0.0f;
	int index = -1;
	EXPECT_FALSE(model.GetRandomRightHandAttackAnimation(*axes, index, triggers, total))
		<< "an empty list hides the defaults";
	EXPECT_EQ(std::tuple(index, triggers, total), std::tuple(0, Triggers{0.0f}, 0.0f));
	EXPECT_TRUE(model.GetRightHandReloadAnimation(*axes, triggers, total));
	EXPECT_FLOAT_EQ(total, 1.8f) << "a reload without a clip counts as unset";
	EXPECT_TRUE(model.GetRightHandAttackAnimation(swords->DataId(), 1, triggers, total));
	EXPECT_THAT(triggers, testing::ElementsAre(testing::FloatNear(0.28f, 0.01f), testing::FloatNear(0.34f, 0.01f)));
	EXPECT_FALSE(model.GetRightHandAttackAnimation(swords->DataId(), -1, triggers, total));
	EXPECT_TRUE(model.PlayActionAnimation(AnimActionType::AttackRightHand, swords->DataId(), 7).IsDone());
	const Routine frozen = model.PlayActionAnimation(AnimActionType::AttackRightHand, swords->DataId(), 0, 0.0f);
	peer.Frames(2);
	EXPECT_TRUE(frozen.IsDone()) << "a play speed of 0 must not wait forever";

	EXPECT_FALSE(peer.Make<CharacterModelManager>().ActiveModel()->GetLeftHandAttackAnimation(0, 0, triggers, total))
		<< "no model";
}

TEST(ActionRoutines, EndWhatTheyBeganAndNothingElse)
{
	ModelPeer peer(backEnds);
	for (const char *name : {"ByAnimator", "ByClips", "AllInOneAnimator", "AllInOneClips"})
	{
		SCOPED_TRACE(name);
		auto &model = peer.Make<BaseCharacterModel>(name);
		const auto after = [&](float seconds)
		{
			for (int frame = 0; frame < std::lround(seconds * 20.0f); ++frame)
			{
				model.SetMovementState(MovementState::IsGrounded, {}, {});
				peer.Frame(0.05);
			}
			return Playing(model);
		};
		const auto bite = [&](float speed = 1.0f)
		{ return model.PlayActionAnimation(AnimActionType::AttackRightHand, 0, 0, speed); };

		const Routine fast = bite(2.0f);
		EXPECT_EQ(after(0.4f), "Bite");
		EXPECT_EQ(after(0.15f), "Idle");
		EXPECT_FALSE(fast.IsDone());
		after(0.2f);
		EXPECT_TRUE(fast.IsDone());

		bite();
		after(0.7f);
		bite();
		EXPECT_EQ(after(0.8f), "Bite") << "the late first blow must not end the second";
		EXPECT_EQ(after(0.4f), "Idle");

		model.PlaySkillCastClip(0, 1.0f);
		after(0.5f);
		model.StopSkillCastAnimation();
		model.PlaySkillCastClip(0, 1.0f);
		EXPECT_EQ(after(0.9f), "Howl") << "the interrupted cast must not end the next one";
		EXPECT_EQ(after(0.3f), "Idle");

		bite();
		after(0.2f);
		model.Self().SetActive(false);
		model.Self().SetActive(true);
		EXPECT_EQ(after(0.1f), "Idle") << "a cancelled routine still ends its action";

		model.PlaySkillCastClip(0, 0.2f);
		model.PlayActionAnimation(AnimActionType::SkillRightHand, 0, 0);
		EXPECT_EQ(after(1.2f), "Idle") << "a cast that ran out during an action without a clip";
		model.Self().Destroy();
	}
}

TEST(ActionRoutines, ALateBlowIsPlayedOutAndWhatFollowsEndsOnTime)
{
	ModelPeer peer(backEnds);
	auto &model = peer.Make<BaseCharacterModel>("ByAnimator");
	Animator &animator = *model.GetInChildren<Animator>();
	for (const bool isCast : {false, true})
	{
		SCOPED_TRACE(isCast);
		model.PlayActionAnimation(AnimActionType::AttackRightHand, 0, 0);
		peer.Frames(40, 0.01);
		const int layer = animator.LayerCount() - 1;
		const AnimationClip &bite = *animator.CurrentClip(layer);
		if (isCast)
			model.PlaySkillCastClip(0, 1.0f);
		else
			model.PlayActionAnimation(AnimActionType::AttackRightHand, 0, 0);
		float reached = 0.0f;
		int frames = 0;
		for (; animator.CurrentClip(layer) == &bite && animator.CurrentTime(layer) > reached; ++frames)
		{
			reached = animator.CurrentTime(layer);
			peer.Frame(0.01);
		}
		EXPECT_GT(reached / bite.length, 0.95f);
		peer.Frames(95 - frames, 0.01);
		EXPECT_EQ(Playing(model), isCast ? "Howl" : "Bite");
		peer.Frames(12, 0.01);
		EXPECT_EQ(Playing(model), "Idle");
	}
}

TEST(ActionRoutines, TheDeadStayDown)
{
	ModelPeer peer(backEnds);
	auto &model = peer.Make<BaseCharacterModel>("ByClips");
	model.PlayActionAnimation(AnimActionType::AttackRightHand, 0, 0);
	model.SetIsDead(true);
	for (int frame = 0; frame < 30; ++frame) // past the end of the blow and of the death clip
	{
		model.SetMovementState(MovementState::IsGrounded, {}, {});
		peer.Frame(0.05);
		model.PlayHitAnimation();
		ASSERT_EQ(Playing(model), "Die");
	}
	EXPECT_FALSE(model.Get<AnimationPlayer>()->IsPlaying("__Dead")) << "it was restarted";
}

}
