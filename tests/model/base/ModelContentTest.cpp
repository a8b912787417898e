/*
 * Checks that models described in JSON load, report their mistakes and behave as described. The
 * first test changes one spot at a time in a small complete monster, loads and checks it, and then
 * plays it. The others use the character creation figure and a footstep component with settings in
 * an older layout. Content passes from text through the loader to live components, so each test
 * builds its own peer from the texts it needs.
 */
#include <algorithm>

#include "engine/ui/widgets/Control.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/CharacterFootstepSoundComponent.h"
#include "model/base/CheckModels.h"
#include "model/creation/Customizations.h"
#include "tests/model/support/ModelPeer.h"

namespace Talvaro
{

namespace
{

// A complete new monster model.
const TestPeer::Files toad = {
	{"ToadBody.json", R"({"class": "Shape", "parts": [
	{"sphere": 0.3, "joint": "Body", "paint": ["#4a4a5c", "#6f6d7c"]},
	{"sphere": 0.2, "joint": "Head", "paint": ["#6f6d7c"]}]})"},
	{"Toad.json", R"({"class": "CharacterRig", "clips": "ToadClips", "pieces": ["ToadBody"], "joints": [
	{"name": "Body", "position": [0, 0.3, 0]},
	{"name": "Head", "parent": "Body", "position": [0, 0.4, 0.3]}]})"},
	{"ToadClips.json", R"({"class": "AnimationSet", "clips": {
	"Idle": {"length": 2, "keys": [{"time": 0}, {"time": 1, "Head": [8, 0, 0]}]},
	"Walk": {"length": 0.5, "speed": [0, 0, 1], "keys": [{"time": 0}, {"time": 0.25, "RootOffset": [0, 0.2, 0]}]},
	"Bite": {"keys": [{"time": 0}, {"time": 0.4, "Head.translation": [0, 0, 0.3]}, {"time": 1, "Head.translation": [0, 0, 0]}]},
	"Hurt": {"keys": [{"time": 0, "Body": [-20, 0, 0]}, {"time": 0.3, "Body": [0, 0, 0]}]},
	"Die": {"keys": [{"time": 0}, {"time": 0.6, "Body": [0, 0, 170]}]}}})"},
	{"ToadModel.json", R"({"SkinnedRenderer": {"rig": "Toad", "pieces": ["ToadBody"]}, "AnimationPlayer": {},
	"AnimationCharacterModel": {"legacyAnimation": "this", "defaultAnimations": {
		"idleClip": "Toad.Idle", "moveClip": "Toad.Walk", "hurtClip": "Toad.Hurt", "deadClip": "Toad.Die",
		"rightHandAttackAnimations": [{"clip": "Toad.Bite", "triggerDurationRate": 0.4}],
		"rightHandReloadAnimation": {"clip": "Toad.Hurt", "multiHitTriggerDurationRates": [0.5]}}},
	"children": {"Mouth": {"JointSocket": "Head"}}})"},
	{"ToadHat.json", R"({"class": "ArmorItem",
	"equipmentModels": [{"equipSocket": "Hat"}]})"}};

}

// Each row builds a fresh peer from a copy of the toad files, so that one row's mistake can't leak
// into the next.
TEST(ModelContent, MistakesAreReportedWithFileAndLineAndTheModelStillRuns)
{
	const struct
	{
		// The text in right is replaced by wrong, and line is where the problem must be reported,
		// counted from 1 within that file's text. Adding or removing a line break in the toad
		// texts shifts these numbers. The empty first row changes nothing and must report nothing.
		std::string file, right, wrong;
		int line;
	} cases[] = {{},
				 {"Toad.json", R"("name": "Body", )", R"("name": "Body", "parent": "Head", )", 2},
				 {"ToadBody.json", R"("joint": "Head")", R"("joint": "Hed")", 3},
				 {"ToadClips.json", R"("Body": [0, 0, 170])", R"("Belly": [0, 0, 170])", 6},
				 {"ToadModel.json", "Toad.Walk", "Toad.Wlak", 3},
				 {"ToadModel.json", R"("JointSocket": "Head")", R"("JointSocket": "Jaw")", 6},
				 {"ToadHat.json", R"("Hat")", R"("Hut")", 2},
				 {"ToadModel.json", R"({"clip": "Toad.Bite", "triggerDurationRate": 0.4})", "", 4},
				 {"ToadModel.json", R"("clip": "Toad.Bite", )", "", 4},
				 {"ToadModel.json", "[0.5]", "[0.2, 0.3]", 5}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.right + " -> " + c.wrong);
		TestPeer::Files files = toad;
		// This stand offers the Hat socket that ToadHat asks for, so the unchanged files have no
		// problem of their own.
		files.emplace_back("HatStand.json",
						   R"({"AnimatorCharacterModel": {}, "children": {"Hat": {"EquipmentContainerSetter": {}}}})");
		// Only the first match is replaced. If a row's text is no longer in its file, find returns
		// npos and replace throws, so rows and toad texts must be changed together.
		for (auto &[name, text] : files)
			if (name == c.file)
				text.replace(text.find(c.right), c.right.size(), c.wrong);
		RegisterAllClasses();
		TestPeer peer(files);
		peer->content.LoadAll();
		// The list read below holds what loading found as well as what this check adds, for
		// example a socket name that no model offers.
		CheckModels(*peer);
		std::vector<std::pair<std::string, int>> reported;
		for (const ContentProblem &problem : peer->content.Problems())
			reported.emplace_back(problem.file, problem.line);
		// Exactly one problem is expected for a mistake, so a follow-up report for the same cause
		// fails as well.
		EXPECT_EQ(reported, decltype(reported)(c.file.empty() ? 0 : 1, {c.file, c.line}));

		peer->Get<AnimationSystem>().computesPoses = true;
		auto &model = peer.Make<BaseCharacterModel>("ToadModel");
		model.SetMovementState(MovementState::Forward | MovementState::IsGrounded, {}, {});
		model.PlayActionAnimation(AnimActionType::AttackRightHand, 0, 0);
		// The bite moves the head 0.3 forward at 0.4 seconds. Added to the joint's own 0.3 this
		// puts the Mouth at z = 0.6, and the walk's RootOffset changes only the height. Broken
		// rows just have to get through this without failing.
		peer.Run(0.4f);
		if (c.file.empty())
			EXPECT_NEAR(model.Self().Child("Mouth")->Position().z, 0.6f, 0.01f);
	}
}

TEST(Customizations, BodyPartsShowExactlyWithoutASuit)
{
	ModelPeer peer;
	auto &chooser = peer.Make<Customizations>("CreationFigure");
	peer.Frame();
	BodyPart &clothes = chooser.allParts.back();
	clothes.previosBodyPart->onClick();
	EXPECT_EQ(clothes.currentIndex, 2);
	// Suit 0 means no suit. The first click goes round from there to the last suit, 2, and two
	// more clicks lead back to 0. The clothes keep their chosen index 2 all the while, but they
	// show and can be changed only at 0.
	for (const int expected : {2, 1, 0})
	{
		chooser.previosSuit->onClick();
		EXPECT_EQ(chooser.SuitIndex(), expected);
		EXPECT_EQ(clothes.bodyParts[2]->IsActive(), expected == 0);
		EXPECT_EQ(clothes.nextBodyPart->IsInteractable(), expected == 0);
		EXPECT_EQ(chooser.allSuits[2].suitParts->IsActive(), expected == 2);
		EXPECT_TRUE(chooser.allParts.front().bodyParts[0]->IsActive()) << "hair is visible in a suit";
	}

	int errors = 0;
	// Counts errors only, so that finding the active model can be told apart from playing on it:
	// the first must log none, the second exactly one.
	const LogListener listener([&](LogLevel level, const std::string &) { errors += level == LogLevel::Error; });
	BaseCharacterModel &model = *chooser.Self().Add<CharacterModelManager>().ActiveModel();
	EXPECT_EQ(errors, 0);
	model.PlayMoveAnimation();
	EXPECT_EQ(errors, 1);
}

TEST(CharacterFootstepSoundComponent, MigratesFlatSettingsOnce)
{
	// The settings lie directly on the component instead of inside moveFootstepSettings. No lowest
	// volume is given, so the 0.75 expected below is the value that migration must leave alone.
	ModelPeer peer(TestPeer::Files{{"OldSteps.json", R"({"CharacterFootstepSoundComponent":
			{"soundData": {"randomAudioClips": ["StepPath"]}, "stepDelay": 0.5, "randomPitchMin": 0.6}})"}});
	auto &steps = peer.Make<CharacterFootstepSoundComponent>("OldSteps");
	EXPECT_TRUE(steps.MigrateSettings());
	EXPECT_EQ(steps.moveFootstepSettings.soundData.GetRandomedAudioClip()->Name(), "StepPath");
	EXPECT_EQ(steps.moveFootstepSettings.stepDelay, 0.5f);
	EXPECT_EQ(steps.moveFootstepSettings.randomPitchMin, 0.6f);
	EXPECT_EQ(steps.moveFootstepSettings.randomVolumeMin, 0.75f);
	// A second call finds nothing to move and says so, which keeps it from overwriting settings
	// that were migrated before.
	EXPECT_FALSE(steps.MigrateSettings());
}
}
