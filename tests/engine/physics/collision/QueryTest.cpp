#include <array>

#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

class QueryTest : public PhysicsTest
{
protected:
	static std::vector<std::string> Names(std::span<const QueryHit> hits, int count)
	{
		std::vector<std::string> names;
		for (const QueryHit &hit : hits.first(static_cast<std::size_t>(count)))
			names.push_back(hit.Object()->Name());
		return names;
	}
	std::array<QueryHit, 16> hits;
};

using Names = std::vector<std::string>;

// A row along x: a box, a trigger, a capsule and a mesh.
class RowTest : public QueryTest
{
protected:
	RowTest()
	{
		Box("Box", {2, 0, 0}, {1, 2, 2});
		SphereCollider &trigger = Make<SphereCollider>("Trigger", {5, 0, 0});
		trigger.SetTrigger(true);
		trigger.SetRadius(1);
		Make<CapsuleCollider>("Capsule", {8, 0, 0}).Self().SetLayer(9);
		auto mesh = std::make_shared<TriangleMesh>();
		mesh->vertices = {{0, -3, -3}, {0, 3, -3}, {0, 0, 3}};
		mesh->triangles = {0, 1, 2};
		Make<MeshCollider>("Mesh", {11, 0, 0}).SetMesh(mesh);
	}
};

TEST_F(RowTest, RaycastsAndSweepsAgree)
{
	PhysicsWorld &world = World();
	const Vector3 x{4, 0, 0}; // not normalised
	int count = world.RaycastAll({-1, 0, 0}, x, hits);
	EXPECT_EQ(Names(hits, count), (::Names{"Box", "Trigger", "Capsule", "Mesh"}));
	const float distances[] = {2.5f, 5, 8.5f, 12};
	for (int i = 0; i < 4; ++i)
	{
		EXPECT_NEAR(hits[i].distance, distances[i], 1e-3f);
		EXPECT_NEAR(hits[i].point.x, distances[i] - 1, 1e-3f);
		EXPECT_NEAR(hits[i].normal.x, -1, 1e-3f);
	}
	EXPECT_TRUE(hits[1].IsTrigger());

	count = world.SweepSphereAll({-1, 0, 0}, 0.25f, x, hits, 20);
	EXPECT_EQ(Names(hits, count), (::Names{"Box", "Trigger", "Capsule", "Mesh"}));
	for (int i = 0; i < 4; ++i)
		EXPECT_NEAR(hits[i].distance, distances[i] - 0.25f, 2e-3f);

	count = world.SweepBoxAll({-1, 0, 0}, {0.25f, 0.1f, 0.1f}, IdentityRotation, x, hits, 20);
	EXPECT_EQ(Names(hits, count), (::Names{"Box", "Trigger", "Capsule", "Mesh"}));
	for (int i = 0; i < 4; ++i)
		EXPECT_NEAR(hits[i].distance, distances[i] - 0.25f, 2e-2f) << i;

	// From behind, with masks, without triggers, too short.
	EXPECT_EQ(world.Raycast({20, 0, 0}, -x)->Object()->Name(), "Mesh");
	EXPECT_EQ(world.Raycast({-1, 0, 0}, x, InfiniteDistance, MaskOf(9))->Object()->Name(), "Capsule");
	EXPECT_EQ(world.Raycast({3, 0, 0}, x, InfiniteDistance, AllLayers, Triggers::Ignore)->Object()->Name(), "Capsule");
	EXPECT_FALSE(world.Raycast({-1, 0, 0}, x, 2.4f));
	EXPECT_EQ(
		world.SweepBox({3.4f, 0, 0}, {0.5f, 0.5f, 0.5f}, FromEuler({0, 45, 0}), x, 20, AllLayers, Triggers::Ignore)
			->Object()
			->Name(),
		"Capsule");

	// Queries that start inside a collider.
	EXPECT_EQ(world.Raycast({5, 0, 0}, x)->Object()->Name(), "Capsule");
	EXPECT_EQ(world.Raycast({8, 0, 0}, x)->Object()->Name(), "Mesh");
	EXPECT_EQ(world.SweepSphere({8, 0, 0}, 0.2f, x, 20)->Object()->Name(), "Mesh");
	count = world.SweepSphereAll({8, 0, 0}, 0.2f, x, hits, 20);
	EXPECT_EQ(Names(hits, count), (::Names{"Capsule", "Mesh"}));
	EXPECT_EQ(hits[0].distance, 0.0f);
}

TEST_F(RowTest, OverlapsAndFullBuffers)
{
	PhysicsWorld &world = World();
	int count = world.OverlapSphere({5, 0, 0}, 2.6f, hits);
	auto names = Names(hits, count);
	std::sort(names.begin(), names.end());
	EXPECT_EQ(names, (::Names{"Box", "Capsule", "Trigger"}));
	EXPECT_EQ(world.OverlapSphere({5, 0, 0}, 2.6f, hits, AllLayers, Triggers::Ignore), 2);
	EXPECT_EQ(world.OverlapSphere({5, 0, 0}, 2.4f, hits), 1);
	EXPECT_EQ(world.OverlapSphere({11.1f, 0, 0}, 0.2f, hits), 1);

	// A buffer of two keeps the two nearest hits.
	count = world.RaycastAll({20, 0, 0}, {-1, 0, 0}, std::span(hits).first(2));
	EXPECT_EQ(Names(hits, count), (::Names{"Mesh", "Capsule"}));
	EXPECT_EQ(world.OverlapSphere({6, 0, 0}, 20, std::span(hits).first(3)), 3);
	for (const auto &[x, nearest] : {std::pair(20.0f, "Mesh"), std::pair(5.0f, "Trigger")})
	{
		count = world.OverlapSphere({x, 0, 0}, 30, std::span(hits).first(1));
		EXPECT_EQ(Names(hits, count), ::Names{nearest});
	}
	EXPECT_EQ(world.RaycastAll({20, 0, 0}, {-1, 0, 0}, {}), 0);
}

TEST_F(QueryTest, HitsThinGroundFromBelow)
{
	auto mesh = std::make_shared<TriangleMesh>();
	mesh->vertices = {{-9, 0, -9}, {-9, 0, 9}, {9, 0, 9}, {9, 0, -9}};
	mesh->triangles = {0, 1, 2, 0, 2, 3};
	Make<MeshCollider>("Land", {0, 1, 0}).SetMesh(mesh);
	Box("Floor", {0, 5, 0}, {9, 0.01f, 9});
	const auto land = World().Raycast({1, -3, 2}, Up);
	ASSERT_TRUE(land);
	EXPECT_NEAR(land->distance, 4, 1e-4f);
	EXPECT_EQ(land->normal, -Up);
	EXPECT_NEAR(World().Raycast({0, 3, 0}, Up)->distance, 1.995f, 1e-4f); // over the seam of the two triangles
	EXPECT_EQ(World().Raycast({0, 3, 0}, -Up)->Object()->Name(), "Land");
	// A character's ground check: a downward box sweep returns the ground normal.
	EXPECT_NEAR(World().SweepBox({0, 3, 0}, {0.4f, 1, 0.4f}, FromEuler({0, 30, 0}), -Up, 1.1f)->normal.y, 1, 1e-4f);
}

TEST_F(QueryTest, SeesChangesImmediately)
{
	BoxCollider &box = Box("Box", {0, 0, 5}, One);
	const auto isHit = [&] { return World().Raycast(Zero, Forward, InfiniteDistance).has_value(); };
	EXPECT_TRUE(isHit());
	box.Self().SetPosition({4, 0, 5});
	EXPECT_FALSE(isHit());
	box.SetCenter({-4, 0, 0});
	EXPECT_TRUE(isHit());
	box.Self().SetLayer(Layers::IgnoreRaycasts);
	EXPECT_FALSE(isHit());
	EXPECT_TRUE(World().Raycast(Zero, Forward, InfiniteDistance, AllLayers));
	box.Self().SetLayer(0);
	box.Self().SetActive(false);
	EXPECT_FALSE(isHit());
	box.Self().SetActive(true);
	SceneObject &parent = SceneObject::Make(*peer, "Parent");
	box.Self().SetParent(&parent);
	parent.SetPosition({1, 0, 0});
	EXPECT_FALSE(isHit());
	parent.SetLocalScale({3, 1, 1});
	EXPECT_EQ(World().OverlapSphere({4, 0, 5}, 0.1f, hits), 0);
	parent.SetPosition(Zero);
	parent.SetLocalScale(One);
	EXPECT_TRUE(isHit());
	box.Self().Destroy(); // deferred to the end of the frame, but queries skip it at once
	EXPECT_FALSE(isHit());
}

// Checks sweeps against random shapes by sampling overlaps along the path.
TEST_F(QueryTest, SweepsStopAtFirstContact)
{
	Random random(5);
	const auto point = [&](float size) { return random.InSphere() * size; };
	int hitCount = 0;
	for (int round = 0; round < 400; ++round)
	{
		Collider *collider;
		switch (round % 3)
		{
		case 0:
			collider = &Box("Box", point(1), {0.5f + random.Value(), 0.5f + random.Value(), 0.5f + random.Value()});
			break;
		case 1:
			collider = &Make<CapsuleCollider>("Capsule", point(1));
			break;
		default:
		{
			auto mesh = std::make_shared<TriangleMesh>();
			mesh->vertices = {point(2), point(2), point(2)};
			mesh->triangles = {0, 1, 2};
			MeshCollider &made = Make<MeshCollider>("Mesh", Zero);
			made.SetMesh(mesh);
			collider = &made;
		}
		}
		collider->SetRotation(FromEuler(point(180)));
		const Vector3 start = random.OnSphere() * 6.0f, direction = Normalized(point(1) - start);
		const Vector3 half{0.1f + random.Value() * 0.5f, 0.2f, 0.3f};
		const Quaternion rotation = FromEuler(point(180));
		const bool isBox = round % 2 == 0;
		const auto hit = isBox ? World().SweepBox(start, half, rotation, direction, 12)
							   : World().SweepSphere(start, half.x, direction, 12);
		// A trigger of the same shape must be clear just before the hit and overlap just after it.
		SceneObject &probe = SceneObject::Make(*peer, "Probe");
		probe.SetRotation(rotation);
		EventRecorder &recorder = probe.Add<EventRecorder>();
		if (isBox)
			probe.Add<BoxCollider>().SetSize(half * 2.0f);
		else
			probe.Add<SphereCollider>().SetRadius(half.x);
		probe.Get<Collider>()->SetTrigger(true);
		const auto overlapsAt = [&](float distance)
		{
			probe.SetPosition(start + direction * distance);
			Steps(1);
			return recorder.enters > recorder.exits;
		};
		if (hit)
		{
			++hitCount;
			EXPECT_FALSE(overlapsAt(hit->distance - 0.01f)) << round;
			EXPECT_TRUE(overlapsAt(hit->distance + 0.02f)) << round;
			EXPECT_LT(glm::dot(hit->normal, direction), 0.01f) << round;
		}
		else
			for (float distance = 0; distance < 12; distance += 0.5f)
				EXPECT_FALSE(overlapsAt(distance)) << round;
		probe.DestroyNow();
		collider->Self().DestroyNow();
	}
	EXPECT_GT(hitCount, 100);
}

}
