#include <array>

#include "tests/support/PhysicsBench.h"

using namespace Talvaro;

namespace
{

class QueryTest : public PhysicsTest
{
protected:
	static std::vector<std::string> Names(std::span<const Hit> hits, int count)
	{
		std::vector<std::string> names;
		for (const Hit &hit : hits.first(static_cast<std::size_t>(count)))
			names.push_back(hit.Object()->Name());
		return names;
	}
	std::array<Hit, 16> hits;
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

TEST_F(RowTest, RaysAndSweepsAgree)
{
	PhysicsWorld &world = World();
	const Vector3 x{4, 0, 0}; // needs no length of 1
	int count = world.RayAll({-1, 0, 0}, x, hits);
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

	count = world.SweepBoxAll({-1, 0, 0}, {0.25f, 0.1f, 0.1f}, NoRotation, x, hits, 20);
	EXPECT_EQ(Names(hits, count), (::Names{"Box", "Trigger", "Capsule", "Mesh"}));
	for (int i = 0; i < 4; ++i)
		EXPECT_NEAR(hits[i].distance, distances[i] - 0.25f, 2e-2f) << i;

	// From behind, with masks, without triggers, too short.
	EXPECT_EQ(world.Ray({20, 0, 0}, -x)->Object()->Name(), "Mesh");
	EXPECT_EQ(world.Ray({-1, 0, 0}, x, AnyDistance, MaskOf(9))->Object()->Name(), "Capsule");
	EXPECT_EQ(world.Ray({3, 0, 0}, x, AnyDistance, AllLayers, Triggers::Ignore)->Object()->Name(), "Capsule");
	EXPECT_FALSE(world.Ray({-1, 0, 0}, x, 2.4f));
	EXPECT_EQ(
		world.SweepBox({3.4f, 0, 0}, {0.5f, 0.5f, 0.5f}, FromEuler({0, 45, 0}), x, 20, AllLayers, Triggers::Ignore)
			->Object()
			->Name(),
		"Capsule");

	// What a ray or a shape starts in.
	EXPECT_EQ(world.Ray({5, 0, 0}, x)->Object()->Name(), "Capsule");
	EXPECT_EQ(world.Ray({8, 0, 0}, x)->Object()->Name(), "Mesh");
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

	// Two places keep the two nearest.
	count = world.RayAll({20, 0, 0}, {-1, 0, 0}, std::span(hits).first(2));
	EXPECT_EQ(Names(hits, count), (::Names{"Mesh", "Capsule"}));
	EXPECT_EQ(world.OverlapSphere({6, 0, 0}, 20, std::span(hits).first(3)), 3);
	EXPECT_EQ(world.RayAll({20, 0, 0}, {-1, 0, 0}, {}), 0);
}

TEST_F(QueryTest, HitsThinGroundFromBelow)
{
	auto mesh = std::make_shared<TriangleMesh>();
	mesh->vertices = {{-9, 0, -9}, {-9, 0, 9}, {9, 0, 9}, {9, 0, -9}};
	mesh->triangles = {0, 1, 2, 0, 2, 3};
	Make<MeshCollider>("Land", {0, 1, 0}).SetMesh(mesh);
	Box("Floor", {0, 5, 0}, {9, 0.01f, 9});
	const auto land = World().Ray({1, -3, 2}, Up);
	ASSERT_TRUE(land);
	EXPECT_NEAR(land->distance, 4, 1e-4f);
	EXPECT_EQ(land->normal, -Up);
	EXPECT_NEAR(World().Ray({0, 3, 0}, Up)->distance, 1.995f, 1e-4f); // over the seam of the two triangles
	EXPECT_EQ(World().Ray({0, 3, 0}, -Up)->Object()->Name(), "Land");
	// The ground check of a character: a box that begins above the ground and gives the slope.
	EXPECT_NEAR(World().SweepBox({0, 3, 0}, {0.4f, 1, 0.4f}, FromEuler({0, 30, 0}), -Up, 1.1f)->normal.y, 1, 1e-4f);
}

TEST_F(QueryTest, SeesWhatHappenedAMomentAgo)
{
	BoxCollider &box = Box("Box", {0, 0, 5}, One);
	const auto isHit = [&] { return World().Ray(Zero, Forward, AnyDistance).has_value(); };
	EXPECT_TRUE(isHit());
	box.Self().SetPosition({4, 0, 5});
	EXPECT_FALSE(isHit());
	box.SetCenter({-4, 0, 0});
	EXPECT_TRUE(isHit());
	box.Self().SetLayer(Layers::IgnoreRays);
	EXPECT_FALSE(isHit());
	EXPECT_TRUE(World().Ray(Zero, Forward, AnyDistance, AllLayers));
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
	box.Self().Destroy(); // stands until the end of the frame, but nobody could hold on to it
	EXPECT_FALSE(isHit());
}

// Random shapes against plain sampling.
TEST_F(QueryTest, SweepsStopWhereShapesMeet)
{
	Random random(5);
	const auto point = [&](float size) { return random.InSphere() * size; };
	int met = 0;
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
		const Vector3 start = random.OnSphere() * 6.0f, way = Normalized(point(1) - start);
		const Vector3 half{0.1f + random.Value() * 0.5f, 0.2f, 0.3f};
		const Quaternion turn = FromEuler(point(180));
		const bool isBox = round % 2 == 0;
		const auto hit =
			isBox ? World().SweepBox(start, half, turn, way, 12) : World().SweepSphere(start, half.x, way, 12);
		// Just before the hit the shape is free, just after it is not: seen by a trigger of the same shape.
		SceneObject &probe = SceneObject::Make(*peer, "Probe");
		probe.SetRotation(turn);
		Witness &witness = probe.Add<Witness>();
		if (isBox)
			probe.Add<BoxCollider>().SetSize(half * 2.0f);
		else
			probe.Add<SphereCollider>().SetRadius(half.x);
		probe.Get<Collider>()->SetTrigger(true);
		const auto touchesAt = [&](float distance)
		{
			probe.SetPosition(start + way * distance);
			Steps(1);
			return witness.enters > witness.exits;
		};
		if (hit)
		{
			++met;
			EXPECT_FALSE(touchesAt(hit->distance - 0.01f)) << round;
			EXPECT_TRUE(touchesAt(hit->distance + 0.02f)) << round;
			EXPECT_LT(glm::dot(hit->normal, way), 0.01f) << round;
		}
		else
			for (float distance = 0; distance < 12; distance += 0.5f)
				EXPECT_FALSE(touchesAt(distance)) << round;
		probe.DestroyNow();
		collider->Self().DestroyNow();
	}
	EXPECT_GT(met, 100);
}

}
