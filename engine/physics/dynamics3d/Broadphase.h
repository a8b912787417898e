#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btBroadphaseInterface.h>
#include <BulletCollision/BroadphaseCollision/btOverlappingPairCache.h>

#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

// Tells the solver which bodies may touch, out of the search trees that the colliders stand in anyway. Only free bodies
// that are awake look around themselves; all else costs nothing here. For the sources of this folder only.
class Broadphase final : public btBroadphaseInterface
{
public:
	explicit Broadphase(PhysicsWorld::Inner &value) : space(value) {}
	~Broadphase() override;

	std::unique_ptr<btBroadphaseProxy> MakeProxy(btCollisionObject &object, LayerMask group, LayerMask mask);

	// Obstacles end only after the pairs that know them.
	void Bury(std::unique_ptr<Obstacle> obstacle);
	void ClearGraves(btDispatcher *dispatcher);

	// Of bodies.
	btBroadphaseProxy *createProxy(const btVector3 &low, const btVector3 &high, int shapeType, void *owner, int group,
								   int mask, btDispatcher *dispatcher) override;
	void destroyProxy(btBroadphaseProxy *proxy, btDispatcher *dispatcher) override;
	void setAabb(btBroadphaseProxy *proxy, const btVector3 &low, const btVector3 &high,
				 btDispatcher *dispatcher) override;
	void getAabb(btBroadphaseProxy *proxy, btVector3 &low, btVector3 &high) const override;

	void rayTest(const btVector3 &from, const btVector3 &to, btBroadphaseRayCallback &callback, const btVector3 &low,
				 const btVector3 &high) override;
	void aabbTest(const btVector3 &low, const btVector3 &high, btBroadphaseAabbCallback &callback) override;
	void calculateOverlappingPairs(btDispatcher *dispatcher) override;

	btOverlappingPairCache *getOverlappingPairCache() override { return &pairs; }
	const btOverlappingPairCache *getOverlappingPairCache() const override { return &pairs; }
	void getBroadphaseAabb(btVector3 &low, btVector3 &high) const override;
	void printStats() override {}

private:
	btBroadphaseProxy *ProxyOf(SolidState &state);

	PhysicsWorld::Inner &space;
	btHashedOverlappingPairCache pairs;
	std::vector<btBroadphaseProxy *> bodies;
	std::vector<std::unique_ptr<Obstacle>> graves;
	int lastId = 0;
};

}
