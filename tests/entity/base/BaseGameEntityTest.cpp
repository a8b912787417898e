#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntityComponent.h"
#include "entity/base/GameEntityExtension.h"
#include "entity/combat/SafeArea.h"
#include "tests/entity/support/TestWalker.h"

using namespace Talvaro;

namespace
{

std::vector<std::string> callbacks;

class RecordingComponent : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<RecordingComponent> &c) { c.Base<Component>(); }
	void EntityAwake() override { callbacks.push_back("awake"); }
	void EntityStart() override { callbacks.push_back("start"); }
	void EntityUpdate() override { callbacks.push_back("update"); }
	void EntityLateUpdate() override { callbacks.push_back("late"); }
	void EntityFixedUpdate() override { callbacks.push_back("fixed"); }
	void EntityOnDestroy() override { callbacks.push_back("destroy"); }
	void ComponentOnEnable() override { callbacks.push_back("on"); }
	void ComponentOnDisable() override { callbacks.push_back("off"); }
};

class LateComponent : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<LateComponent> &c) { c.Base<Component>(); }

protected:
	void EntityLateUpdate() override { callbacks.push_back("late"); }
};

class FixedComponent : public LateComponent
{
public:
	static void Describe(ClassInfo<FixedComponent> &c) { c.Base<LateComponent>(); }
	void EntityFixedUpdate() override { callbacks.push_back("fixed"); }
};

TEST(BaseGameEntity, FindsTheCallbacksThatAComponentOverrides)
{
	RegisterTestWalker();
	RegisterClasses<RecordingComponent, LateComponent, FixedComponent>();
	const struct
	{
		const char *component;
		unsigned phases;
		std::vector<std::string> called;
	} cases[] = {
		{"RecordingComponent", AllUpdatePhases, {"fixed", "update", "late"}},
		{"LateComponent", LateUpdatePhase, {"late"}},
		{"FixedComponent", LateUpdatePhase | FixedUpdatePhase, {"fixed", "late"}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.component);
		TestPeer peer({{"Thing.json", fmt::format(R"({{"TestWalker": {{}}, "{}": {{}}}})", c.component)}});
		auto &entity = peer.Make<TestWalker>("Thing");
		EXPECT_EQ(entity.Get<IGameEntityComponent>()->GetUpdatePhases(), c.phases);
		peer.Frame(0.02);
		callbacks.clear();
		peer.Frame(0.02);
		EXPECT_EQ(callbacks, c.called);
	}
}

TEST(BaseGameEntity, ForwardsCallbacksToEnabledComponentsInOrder)
{
	RegisterTestWalker();
	RegisterClasses<RecordingComponent>();
	callbacks.clear();
	TestPeer peer({{"Thing.json", R"({"TestWalker": {}, "RecordingComponent": {}})"}});
	auto &entity = peer.Make<TestWalker>("Thing");
	entity.onUpdate.Add(nullptr, [] { callbacks.push_back("event"); });
	peer.Frame(0.02);
	using Callbacks = std::vector<std::string>;
	EXPECT_EQ(callbacks, (Callbacks{"awake", "on", "start", "fixed", "update", "event", "late"}));
	callbacks.clear();
	auto *component = entity.Get<RecordingComponent>();
	component->SetComponentEnabled(true);
	component->SetComponentEnabled(false);
	peer.Frame(0.02);
	entity.Self().Destroy();
	peer.Frame(0.001);
	EXPECT_EQ(callbacks, (Callbacks{"off", "event", "event", "destroy"}));
}

TEST(BaseGameEntity, FiltersPosturesByMovementState)
{
	using Move = MovementState;
	using Extra = ExtraMovementState;
	const struct
	{
		const char *what;
		Move state;
		Extra requested;
		bool canSide, canBackward;
		Extra result;
	} cases[] = {
		{"sprinting forward", Move::Forward, Extra::IsSprinting, false, false, Extra::IsSprinting},
		{"sprinting sideways", Move::Left, Extra::IsSprinting, false, true, Extra::None},
		{"sprinting sideways, allowed", Move::Left, Extra::IsSprinting, true, false, Extra::IsSprinting},
		{"sprinting backward", Move::Backward, Extra::IsSprinting, true, false, Extra::None},
		{"crouching in the water", Move::IsUnderWater, Extra::IsCrouching, true, true, Extra::None},
		{"crawling", Move::None, Extra::IsCrawling, true, true, Extra::IsCrawling},
		{"combined flags", Move::None, static_cast<Extra>(3), true, true, static_cast<Extra>(3)},
	};
	RegisterTestWalker();
	TestPeer peer;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto &entity = peer.Make<TestWalker>();
		entity.movementSecure = MovementSecure::NotSecure;
		entity.canSideSprint = c.canSide;
		entity.canBackwardSprint = c.canBackward;
		EXPECT_EQ(entity.FilterExtraMovement(c.requested, c.state), c.result);
	}
}

TEST(BaseGameEntity, SwitchesOwnerObjectsOnEveryPeer)
{
	TestWorld world(WalkerWorld("", {{"Thing.json", R"({
		"TestWalker": {"ownerObjects": ["Compass"], "nonOwnerObjects": ["Nameplate"]},
		"children": {"Compass": {}, "Nameplate": {"active": false}}})"}},
								"Thing"));
	auto &guest = world.Join();
	world.Join();
	world.Run(0.5f);
	for (const auto &peer : world.Peers())
	{
		const TestWalker &entity = *peer->Get<TestWalker>(Own(guest).GetObjectId());
		EXPECT_EQ(entity.ownerObjects[0]->IsActive(), peer.get() == &guest);
		EXPECT_EQ(entity.nonOwnerObjects[0]->IsActive(), peer.get() != &guest);
	}

	TestWalker &own = Own(world.Host());
	EXPECT_EQ(GameEntityExtension::GetObjectId(&own), own.GetObjectId());
	own.NetworkDestroy();
	EXPECT_EQ(GameEntityExtension::GetObjectId(&own), 0u);
	EXPECT_EQ(GameEntityExtension::GetTransform(nullptr), nullptr);
}

TEST(SafeArea, ProtectsEntitiesUntilTheyHaveLeftAllAreas)
{
	RegisterTestWalker();
	TestPeer peer({{"Thing.json", R"({"SphereCollider": {}, "TestWalker": {}})"},
				   {"Area.json", R"({"BoxCollider": {"size": [4, 4, 4], "isTrigger": true}, "SafeArea": {}})"}});
	auto &entity = peer.Make<TestWalker>("Thing");
	auto &area = peer.Make("Area");
	auto &overlapping = peer.Make("Area");
	overlapping.SetPosition({3, 0, 0});
	EXPECT_EQ(area.Layer(), Layers::IgnoreRaycasts);
	peer.Run(0.1);
	for (const auto &[x, isProtected] : {std::pair(0.0f, true), {1.8f, true}, {2.9f, true}, {9.0f, false}})
	{
		entity.SetPosition({x, 0, 0});
		peer.Run(0.1);
		EXPECT_EQ(entity.IsInSafeArea(), isProtected) << x;
	}

	entity.SetPosition({3, 0, 0});
	peer.Run(0.1);
	overlapping.Destroy();
	peer.Run(0.1);
	EXPECT_FALSE(entity.IsInSafeArea());
}

}
