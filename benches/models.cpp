// The cost of character models, compared with Ogre's own skeletal animation. Starts Xvfb if there is no display.

#include <cmath>

#include <Ogre.h>

#include "apps/all_classes/AllClasses.h"
#include "benches/BenchReport.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"
#include "engine/client/scene/SceneView.h"
#include "engine/client/window/GameWindow.h"
#include "engine/client/window/Graphics.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/animation/CharacterRig.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "model/base/BaseCharacterModel.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// Baseline: Ogre poses skeletons of as many bones, each blending two clips.
class BareSkeletons
{
public:
	// All figures share one skeleton definition but each has its own instance, so every figure
	// pays for its own blending. `matrices` is sized once here and must hold a matrix for each
	// bone, since Ogre writes that many.
	BareSkeletons(std::size_t count, std::size_t boneCount) : matrices(boneCount)
	{
		using namespace Ogre;
		// The last argument marks the skeleton as built by hand, so Ogre looks for no file. The
		// SkeletonManager must exist by now.
		const SkeletonPtr skeleton = SkeletonManager::getSingleton().create("Bare", RGN_DEFAULT, true);
		// Bones form a binary tree: 1 and 2 hang from 0, 3 and 4 from 1. A parent's index is lower
		// than its child's, so it already exists when the child is attached.
		for (unsigned short i = 0; i < boneCount; ++i)
			if (Bone *bone = skeleton->createBone(std::to_string(i), i); i > 0)
				skeleton->getBone((i - 1) / 2)->addChild(bone);
		// Keyframes are relative to the binding pose, so it is fixed once all bones stand.
		skeleton->setBindingPose();
		for (const char *clip : {"Run", "Strike"})
		{
			Animation *animation = skeleton->createAnimation(clip, 1.0f);
			// Nine keys span the second. Key 7 turns the bone by 0.7 rad, and key 8 is back at 0
			// like key 0, so the clip loops without a jump.
			for (unsigned short i = 0; i < boneCount; ++i)
				for (int key = 0; key <= 8; ++key)
					(key == 0 ? animation->createNodeTrack(i, skeleton->getBone(i)) : animation->getNodeTrack(i))
						->createNodeKeyFrame(static_cast<float>(key) / 8.0f)
						->setRotation(
							Ogre::Quaternion(Radian(static_cast<float>(key % 8) * 0.1f), Ogre::Vector3::UNIT_X));
		}
		for (std::size_t i = 0; i < count; ++i)
		{
			Figure &figure = *figures.emplace_back(std::make_unique<Figure>(skeleton));
			// Loading gives the instance its bones and clips; only then can the animation states
			// be filled from it.
			figure.instance.load();
			figure.instance._initAnimationState(&figure.clips);
			// States start disabled. Two weights of 0.5 add up to one full pose.
			for (const auto &[name, state] : figure.clips.getAnimationStates())
				state->setEnabled(true), state->setWeight(0.5f);
		}
	}

	// Each figure overwrites the matrices of the one before: only the work counts, not the result.
	void Frame()
	{
		for (const auto &figure : figures)
		{
			for (const auto &[name, state] : figure->clips.getAnimationStates())
				state->addTime(1.0f / 60.0f);
			figure->instance.setAnimationState(figure->clips);
			figure->instance._getBoneMatrices(matrices.data());
		}
	}

private:
	struct Figure
	{
		explicit Figure(const Ogre::SkeletonPtr &skeleton) : instance(skeleton) {}
		Ogre::SkeletonInstance instance;
		Ogre::AnimationStateSet clips;
	};
	std::vector<std::unique_ptr<Figure>> figures;
	std::vector<Ogre::Affine3> matrices;
};

// 200 equipped players run in circles in front of the camera, changing direction and attacking.
void BenchClient(BenchReport &report)
{
	TestPeer peer(TestPeer::GameContent());
	peer.Make<GameInstance>("GameInstance").SetOnGameDataLoadedCallback([] {});
	GameWindow window(*peer, "Bench", 1280, 720, false);
	Graphics graphics(window.Handle(), 1280, 720, 0, ContentFiles::DefaultFolder() + "/look/shaders");
	SceneView view(*peer, graphics);
	SceneObject &camera = SceneObject::Make(*peer, "Eye");
	camera.SetTag("MainCamera");
	camera.Add<Camera>();
	// The farthest figure stays within 6.7 m to the side, 8 m below and 16.3 m ahead, about 19.4 m
	// away. Moving the camera back or widening the grid can break the 20 m that the loop below
	// relies on.
	camera.SetPositionAndRotation({0.0f, 8.0f, -4.0f}, FromEuler({35.0f, 0.0f, 0.0f}));
	SceneObject &sun = SceneObject::Make(*peer, "Sun");
	sun.SetEulerAngles({40.0f, 30.0f, 0.0f});
	sun.Add<Light>();
	peer.Frame();

	const auto item = [&](const char *name) { return CharacterItem::Create(*peer->content.Find<BaseItem>(name)); };
	const char *const weapons[] = {"Sword", "Bow", "Axe", "Rifle"};
	std::vector<BaseCharacterModel *> models;
	for (int i = 0; i < 200; ++i)
	{
		auto &model =
			*models.emplace_back(&peer.Make<BaseCharacterModel>(i % 2 ? "HumanMaleModel" : "MarshFemaleModel"));
		// Every fourth model gets a sword and a shield; the others have an empty item in the
		// second slot.
		model.SetEquipWeapons({item(weapons[i % 4]), i % 4 == 0 ? item("Shield") : std::make_shared<CharacterItem>()});
		model.SetEquipItems({item("LeatherTunic"), item("Helmet")});
	}

	BareSkeletons bare(models.size(), peer->content.Find<CharacterRig>("Human")->joints.size());
	std::vector<double> ours, ogre;
	for (int frame = 0; frame < 400; ++frame)
	{
		// The clock starts before the models get their new positions and states, so the cost of
		// these changes counts as ours.
		const double start = ThreadCpuTime();
		for (int i = 0; i < std::ssize(models); ++i)
		{
			BaseCharacterModel &model = *models[i];
			// A circle takes about 75 frames (2π · 12). The index shifts the phase, so neighbours
			// don't move in step.
			const float angle = static_cast<float>(frame) / 12.0f + static_cast<float>(i);
			// All are within 20 m, so each is posed in every frame.
			model.SetPosition({static_cast<float>(i % 20) * 0.6f - 5.7f + std::cos(angle), 0.0f,
							   static_cast<float>(i / 20) * 0.7f + 5.0f + std::sin(angle)});
			// Each model strafes for 60 frames, then runs straight for 60. Because of the index,
			// three or four of the 200 switch in any frame, not all at once.
			const MovementState side = (frame + i) % 120 < 60 ? MovementState::Left : MovementState::None;
			model.SetMovementState(MovementState::IsGrounded | MovementState::Forward | side, {}, {});
			// One or two models start an attack in each frame; model 0 does so at frames 0, 180
			// and 360.
			if ((frame + i) % 180 == 0)
				model.PlayActionAnimation(AnimActionType::AttackRightHand,
										  model.GetEquipWeapons().GetRightHandWeaponItem()->GetWeaponType()->DataId(),
										  0);
		}
		peer.Frame();
		view.Update(1.0f / 60.0f);
		// Read before drawing, so `ours` covers the update alone, as the baseline draws nothing
		// either.
		const double updated = ThreadCpuTime();
		graphics.Draw();
		const double bareTime = MeasureThreadCpu([&] { bare.Frame(); });
		if (frame < 200) // clips are baked on first use
			continue;
		ours.push_back(updated - start);
		ogre.push_back(bareTime);
	}
	std::printf("client: ours %.2f ms, Ogre's skeletons %.2f ms\n", Median(ours) * 1e3, Median(ogre) * 1e3);
	report.Add("200 equipped figures in motion / bare Ogre skeletons", Median(ours) / Median(ogre), 1.0);
}

}

int main(int, char **argv)
{
	EnsureDisplay(argv);
	// Must be set before the graphics start, as Mesa reads it when it loads its driver.
	setenv("GALLIUM_NOOP", "1", 1); // Mesa accepts the draw calls, but neither transforms nor rasterizes
	SetLogLevel(LogLevel::Error);
	RegisterAllClasses();
	BenchReport report;
	BenchClient(report);
	return report.Status();
}
