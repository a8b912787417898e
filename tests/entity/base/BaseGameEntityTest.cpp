#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntityComponent.h"
#include "entity/base/FigureEntity.h"
#include "entity/combat/SafeArea.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

std::vector<std::string> steps;

class Part : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	static void Describe(ClassInfo<Part> &c) { c.Base<Component>(); }
	void EntityAwake() override { steps.push_back("awake"); }
	void EntityStart() override { steps.push_back("start"); }
	void EntityUpdate() override { steps.push_back("update"); }
	void EntityLateUpdate() override { steps.push_back("late"); }
	void EntityFixedUpdate() override { steps.push_back("fixed"); }
	void EntityOnDestroy() override { steps.push_back("destroy"); }
	void ComponentOnEnable() override { steps.push_back("on"); }
	void ComponentOnDisable() override { steps.push_back("off"); }
};

TEST(BaseGameEntity, DrivesItsParts)
{
	RegisterAllClasses();
	RegisterClasses<Part>();
	steps.clear();
	TestPeer peer({{"Thing.json", R"({"FigureEntity": {}, "Part": {}})"}});
	auto &entity = peer.Make<FigureEntity>("Thing");
	entity.onUpdate.Add(nullptr, [] { steps.push_back("event"); });
	peer.Frame(0.02);
	using Steps = std::vector<std::string>;
	EXPECT_EQ(steps, (Steps{"awake", "on", "start", "fixed", "update", "event", "late"}));
	steps.clear();
	auto *part = entity.Get<Part>();
	part->SetComponentEnabled(true);
	part->SetComponentEnabled(false);
	peer.Frame(0.02);
	entity.Self().Destroy();
	peer.Frame(0.001);
	EXPECT_EQ(steps, (Steps{"off", "event", "event", "destroy"}));
}

TEST(BaseGameEntity, AllowsOnlyPosturesThatFit)
{
	using Move = MovementState;
	using Extra = ExtraMovementState;
	const struct
	{
		const char *what;
		Move state;
		Extra wanted;
		bool canSide, canBackward;
		Extra result;
	} cases[] = {
		{"sprinting ahead", Move::Forward, Extra::IsSprinting, false, false, Extra::IsSprinting},
		{"sprinting aside", Move::Left, Extra::IsSprinting, false, true, Extra::None},
		{"sprinting aside, allowed", Move::Left, Extra::IsSprinting, true, false, Extra::IsSprinting},
		{"sprinting back", Move::Backward, Extra::IsSprinting, true, false, Extra::None},
		{"crouching in the water", Move::IsUnderWater, Extra::IsCrouching, true, true, Extra::None},
		{"crawling", Move::None, Extra::IsCrawling, true, true, Extra::IsCrawling},
		{"two at once", Move::None, static_cast<Extra>(3), true, true, static_cast<Extra>(3)},
	};
	RegisterAllClasses();
	TestPeer peer;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto &entity = peer.Make<FigureEntity>();
		entity.movementSecure = MovementSecure::NotSecure;
		entity.canSideSprint = c.canSide;
		entity.canBackwardSprint = c.canBackward;
		EXPECT_EQ(entity.Allowed(c.wanted, c.state), c.result);
	}
}

TEST(SafeArea, ProtectsWhoIsInside)
{
	RegisterAllClasses();
	TestPeer peer({{"Thing.json", R"({"SphereCollider": {}, "FigureEntity": {}})"},
				   {"Area.json", R"({"BoxCollider": {"size": [4, 4, 4], "isTrigger": true}, "SafeArea": {}})"}});
	auto &entity = peer.Make<FigureEntity>("Thing");
	auto &area = peer.Make("Area");
	auto &overlapping = peer.Make("Area");
	overlapping.SetPosition({3, 0, 0});
	EXPECT_EQ(area.Layer(), Layers::IgnoreRays);
	peer.Run(0.1);
	EXPECT_TRUE(entity.isInSafeArea);
	entity.SetPosition({1.8f, 0, 0});
	peer.Run(0.1);
	entity.SetPosition({2.9f, 0, 0}); // leaves the first, stays in the second: protected no more
	peer.Run(0.1);
	EXPECT_FALSE(entity.isInSafeArea);
}

}
