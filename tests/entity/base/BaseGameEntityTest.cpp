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

TEST(BaseGameEntity, ForwardsCallbacksToEnabledComponentsInOrder)
{
	RegisterAllClasses();
	RegisterClasses<RecordingComponent>();
	callbacks.clear();
	TestPeer peer({{"Thing.json", R"({"FigureEntity": {}, "RecordingComponent": {}})"}});
	auto &entity = peer.Make<FigureEntity>("Thing");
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
	RegisterAllClasses();
	TestPeer peer;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto &entity = peer.Make<FigureEntity>();
		entity.movementSecure = MovementSecure::NotSecure;
		entity.canSideSprint = c.canSide;
		entity.canBackwardSprint = c.canBackward;
		EXPECT_EQ(entity.FilterExtraMovement(c.requested, c.state), c.result);
	}
}

TEST(SafeArea, ProtectsEntitiesUntilTheyLeaveAnyArea)
{
	RegisterAllClasses();
	TestPeer peer({{"Thing.json", R"({"SphereCollider": {}, "FigureEntity": {}})"},
				   {"Area.json", R"({"BoxCollider": {"size": [4, 4, 4], "isTrigger": true}, "SafeArea": {}})"}});
	auto &entity = peer.Make<FigureEntity>("Thing");
	auto &area = peer.Make("Area");
	auto &overlapping = peer.Make("Area");
	overlapping.SetPosition({3, 0, 0});
	EXPECT_EQ(area.Layer(), Layers::IgnoreRaycasts);
	peer.Run(0.1);
	EXPECT_TRUE(entity.isInSafeArea);
	entity.SetPosition({1.8f, 0, 0});
	peer.Run(0.1);
	entity.SetPosition({2.9f, 0, 0}); // leaves the first, stays in the second: the protection ends
	peer.Run(0.1);
	EXPECT_FALSE(entity.isInSafeArea);
}

}
