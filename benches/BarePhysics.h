#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include <DetourCrowd.h>
#include <btBulletDynamicsCommon.h>

#include "engine/physics/collision/Colliders.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/navigation/NavigationImpl.h"

// Benchmark terrain, and the baselines that use Bullet and Detour directly.
namespace Talvaro
{

inline constexpr float StepTime = 0.02f;

inline float TerrainHeight(float x, float z)
{
	return std::sin(x * 0.07f) * 2.0f + std::cos(z * 0.05f) * 3.0f;
}

inline std::shared_ptr<TriangleMesh> MakeTerrain(float size)
{
	auto mesh = std::make_shared<TriangleMesh>();
	const int cells = static_cast<int>(size / 2.0f);
	for (int z = 0; z <= cells; ++z)
		for (int x = 0; x <= cells; ++x)
			mesh->vertices.push_back({x * 2.0f, TerrainHeight(x * 2.0f, z * 2.0f), z * 2.0f});
	for (int z = 0; z < cells; ++z)
		for (int x = 0; x < cells; ++x)
		{
			const auto i = static_cast<std::uint32_t>(z * (cells + 1) + x),
					   above = i + static_cast<std::uint32_t>(cells) + 1;
			for (const std::uint32_t k : {i, above, i + 1, i + 1, above, above + 1})
				mesh->triangles.push_back(k);
		}
	return mesh;
}

// A plain Bullet world with character-sized capsules.
struct BarePhysics
{
	BarePhysics()
		: dispatcher(&configuration), world(&dispatcher, &broadphase, &solver, &configuration), capsule(0.4f, 1.2f)
	{
		world.setForceUpdateAllAabbs(false);
	}
	~BarePhysics()
	{
		for (const auto &body : bodies)
			world.removeRigidBody(body.get());
	}

	void AddGround(const std::shared_ptr<TriangleMesh> &mesh, Vector3 position, int group, int mask)
	{
		if (!terrainShape)
		{
			ground = mesh;
			btIndexedMesh part;
			part.m_numTriangles = static_cast<int>(mesh->triangles.size() / 3);
			part.m_triangleIndexBase = reinterpret_cast<const unsigned char *>(mesh->triangles.data());
			part.m_triangleIndexStride = 12;
			part.m_numVertices = static_cast<int>(mesh->vertices.size());
			part.m_vertexBase = reinterpret_cast<const unsigned char *>(mesh->vertices.data());
			part.m_vertexStride = sizeof(Vector3);
			triangles.addIndexedMesh(part);
			terrainShape = std::make_unique<btBvhTriangleMeshShape>(&triangles, true);
		}
		btRigidBody &body = *bodies.emplace_back(std::make_unique<btRigidBody>(0.0f, nullptr, terrainShape.get()));
		body.setWorldTransform(btTransform(btQuaternion::getIdentity(), {position.x, position.y, position.z}));
		world.addRigidBody(&body, group, mask);
	}

	// Adds a dynamic or kinematic capsule.
	btRigidBody &AddCapsule(Vector3 feet, bool isDynamic, int group, int mask)
	{
		btVector3 inertia(0, 0, 0);
		capsule.calculateLocalInertia(1.0f, inertia);
		btRigidBody &body =
			*bodies.emplace_back(std::make_unique<btRigidBody>(isDynamic ? 1.0f : 0.0f, nullptr, &capsule, inertia));
		if (!isDynamic)
			body.setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT);
		body.setAngularFactor(0.0f);
		body.setWorldTransform(TransformAt(feet));
		world.addRigidBody(&body, group, mask);
		return body;
	}

	static btTransform TransformAt(Vector3 feet)
	{
		return btTransform(btQuaternion::getIdentity(), {feet.x, feet.y + 1, feet.z});
	}
	static void SetHorizontalVelocity(btRigidBody &body, Vector3 direction)
	{
		body.setLinearVelocity({direction.x, body.getLinearVelocity().y(), direction.z});
		body.activate();
	}
	static void MoveKinematic(btRigidBody &body, Vector3 feet)
	{
		body.setWorldTransform(TransformAt(feet));
		body.activate(true);
	}
	void Step() { world.stepSimulation(StepTime, 0); }

	btDefaultCollisionConfiguration configuration;
	btCollisionDispatcher dispatcher;
	btDbvtBroadphase broadphase;
	btSequentialImpulseConstraintSolver solver;
	btDiscreteDynamicsWorld world;
	std::shared_ptr<TriangleMesh> ground;
	btTriangleIndexVertexArray triangles;
	std::unique_ptr<btBvhTriangleMeshShape> terrainShape;
	btCapsuleShape capsule;
	std::vector<std::unique_ptr<btRigidBody>> bodies;
};

// A plain Detour crowd on the engine's navmesh.
struct BareCrowd
{
	BareCrowd(const NavigationMesh &value, int count, float height, float speed)
		: mesh(value), crowd(dtAllocCrowd(), dtFreeCrowd)
	{
		crowd->init(count, 0.6f, &mesh.Polygons());
		dtObstacleAvoidanceParams medium = *crowd->getObstacleAvoidanceParams(0);
		medium.adaptiveDivs = 5;
		medium.adaptiveRings = 2;
		medium.adaptiveDepth = 2;
		crowd->setObstacleAvoidanceParams(0, &medium);
		settings.radius = 0.5f;
		settings.height = height;
		settings.maxAcceleration = 40.0f;
		settings.maxSpeed = speed;
		settings.collisionQueryRange = 4.0f;
		settings.pathOptimizationRange = 15.0f;
		settings.separationWeight = 1.0f;
		settings.updateFlags = DT_CROWD_ANTICIPATE_TURNS | DT_CROWD_OPTIMIZE_VIS | DT_CROWD_OBSTACLE_AVOIDANCE;
	}

	void Add(Vector3 position) { crowd->addAgent(&position.x, &settings); }
	void SetTarget(std::size_t agent, Vector3 goal)
	{
		dtPolyRef polygon = 0;
		const Vector3 half(2, 5, 2);
		mesh.Query().findNearestPoly(&goal.x, &half.x, &filter, &polygon, &goal.x);
		crowd->requestMoveTarget(static_cast<int>(agent), polygon, &goal.x);
	}

	const NavigationMesh &mesh;
	std::unique_ptr<dtCrowd, void (*)(dtCrowd *)> crowd;
	dtCrowdAgentParams settings{};
	const dtQueryFilter filter;
};

}
