/*
 * Tests the search for ground, and the area skills that place their effects on it, in a physics
 * scene with two floors above each other. Casting a skill takes a TestArea from the pool, which
 * records what it is set up with, so a test can check position, damage and lifetime. Aiming goes
 * through the current player controller; TestController takes that role and keeps the marker that
 * the skill passes to it.
 */
#include <gtest/gtest.h>

#include "core/contracts/IPlayerController.h"
#include "core/scene/PoolDescriptor.h"
#include "core/skills/SimpleAreaAttackSkill.h"
#include "core/skills/SimpleAreaBuffSkill.h"
#include "core/util/GameplayUtils.h"
#include "engine/physics/RegisterPhysics.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

namespace
{

// An area effect that records its Setup arguments.
class TestArea : public PoolDescriptor, public IAreaDamageEntity, public IAreaBuffEntity
{
public:
	static void Describe(ClassInfo<TestArea> &c) { c.Base<PoolDescriptor>(); }

	DamageAmounts damages;
	float lifetime = 0.0f, interval = 0.0f;

	// The two public overrides differ in whether damage amounts come along, so only this one sets
	// damages. Both leave the times to the private overload.
	void Setup(ICharacterEntity &, const CharacterItem *, const DamageAmounts &damageAmounts, BaseSkill &, std::int16_t,
			   float duration, float applyDuration) override
	{
		damages = damageAmounts;
		Setup(duration, applyDuration);
	}
	void Setup(ICharacterEntity &, BaseSkill &, std::int16_t, float duration, float applyDuration) override
	{
		Setup(duration, applyDuration);
	}

private:
	void Setup(float duration, float applyDuration)
	{
		lifetime = duration;
		interval = applyDuration;
	}
};

class TestController : public Component, public IPlayerController
{
public:
	static void Describe(ClassInfo<TestController> &c) { c.Base<Component>(); }

	SceneObject *marker = nullptr;

	IPlayerCharacterEntity *OwningCharacter() const override { return nullptr; }
	std::optional<Vector3> UpdateBuildAimControls(Vector2, const Ref<IBuildingEntity> &) override { return {}; }
	void FinishBuildAimControls(bool) override {}
	// Returns a fixed point, which lets the test see that the skill passes on the controller's
	// answer unchanged.
	std::optional<Vector3> UpdateAreaSkillAimControls(Vector2, BaseSkill &, short, SceneObject *targetObject) override
	{
		marker = targetObject;
		marker->SetActive(true);
		return Vector3(1, 2, 3);
	}
};

const TestPeer::Files twoFloors = {
	{"GameInstance.json", R"({"GameInstance": {"homeScene": "Home", "buildingLayer": 10}})"},
	{"scenes/Home.json", R"({"children": {
		"Low": {"position": [0, -0.5, 0], "BoxCollider": {"size": [50, 1, 50]}},
		"High": {"position": [0, 4.5, 0], "BoxCollider": {"size": [50, 1, 50]}}}})"},
	{"Area.json", R"({"TestArea": {"poolSize": 1}})"},
	{"Marker.json", "{}"},
	{"Rain.json", R"({"class": "SimpleAreaAttackSkill", "castDistance": 4, "areaDuration": 5, "applyDuration": 1,
		"areaDamageEntity": "Area", "targetObjectPrefab": "Marker",
		"damageAmount": {"amount": {"baseAmount": {"min": 1, "max": 2}}}})"},
	{"Circle.json",
	 R"({"class": "SimpleAreaBuffSkill", "castDistance": 4, "areaDuration": 8, "areaBuffEntity": "Area"})"},
};

// Called in the argument of TestGame's constructor, so the classes are registered before the game
// sees content that names them.
TestPeer::Files SetUpContent()
{
	RegisterPhysics();
	RegisterClasses<TestArea>();
	return twoFloors;
}

}

TEST(GameplayUtils, FindsTheNearerGround)
{
	TestGame game(SetUpContent());
	const int mask = game.Game().GetMonsterSpawnGroundDetectionLayerMask();
	// The lower box spans heights -1 to 0, the upper one 4 to 5. From 3, the upper one's underside
	// is 1 away and the lower floor 3, so 4 is the result. From 2 both are 2 away, and the floor
	// below wins. With a reach of only 1 neither is found and the given height comes back.
	const struct
	{
		float height, distance, ground;
	} cases[] = {{1, 100, 0}, {3, 100, 4}, {2, 100, 0}, {2, 1, 2}};
	for (const auto &c : cases)
		EXPECT_NEAR(GameplayUtils::FindGround({0, c.height, 0}, c.distance, mask).y, c.ground, 0.01f) << c.height;
}

TEST(AreaSkills, AreClampedToCastRangeAndGrounded)
{
	TestGame game(SetUpContent());
	TestPlayer &player = game.TestPeer::Make<TestPlayer>();
	game.Game().characterLayer.Set(8); // by default they share the floors' layer, which would exclude it
	game.Game().itemDropLayer.Set(9);
	player.SetPosition({1, 1, 0});
	// The target is 10 away and castDistance is 4, so the area lands at x = 1 + 4 = 5, and its
	// height drops from 1 to the floor at 0.
	game.Data<BaseSkill>("Rain").ApplySkill(player, 1, false, nullptr, 0, {}, Vector3(11, 1, 0));
	TestArea *area = game.TestPeer::Find<TestArea>();
	ASSERT_TRUE(area && area->Self().IsActive());
	EXPECT_NEAR(Distance(area->Position(), {5, 0, 0}), 0, 0.01f);
	EXPECT_EQ(area->damages.Get(game.Game().DefaultDamageElement()), (MinMaxFloat{1, 2}));
	EXPECT_EQ(area->lifetime, 5);
	// Back in its pool, the instance serves the next cast too, since Circle uses the same Area
	// template. That is why the pointer can be checked again below.
	area->PushBack();

	// Only 1 away, so within range: x stays 2 and just the height changes.
	game.Data<BaseSkill>("Circle").ApplySkill(player, 1, false, nullptr, 0, {}, Vector3(2, 1, 0));
	EXPECT_NEAR(Distance(area->Position(), {2, 0, 0}), 0, 0.01f);
	EXPECT_EQ(area->lifetime, 8);
}

TEST(AreaSkills, ShowAMarkerWhileAiming)
{
	TestGame game(SetUpContent());
	BaseSkill &rain = game.Data<BaseSkill>("Rain");
	// No controller has been made current yet, so there is no aim point.
	EXPECT_FALSE(rain.UpdateAimControls({0, 0}, 1));
	for (int scene = 0; scene < 2; ++scene) // the marker is destroyed with its scene
	{
		TestController &aim = game.TestPeer::Make<TestController>();
		IPlayerController::SetCurrent(&aim);
		EXPECT_EQ(rain.UpdateAimControls({0, 0}, 1), Vector3(1, 2, 3));
		const Ref<SceneObject> marker = aim.marker;
		EXPECT_TRUE(marker->IsActive());
		// The marker has to be hidden for either argument, true in the first round and false in
		// the second.
		rain.FinishAimControls(scene == 0);
		EXPECT_FALSE(marker->IsActive());
		// Loading the scene again destroys the controller and the marker, while the skill stays.
		// In the second round the skill must therefore make a new marker and not use the old one.
		game.App().scenes.LoadNow("Home");
		game.Frame();
	}
}
