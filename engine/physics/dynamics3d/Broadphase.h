#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btBroadphaseInterface.h>
#include <BulletCollision/BroadphaseCollision/btOverlappingPairCache.h>

#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

// Bullet's broadphase interface, implemented on the BVHs of ColliderSpace so that there is no second set of trees to
// update. Only awake dynamic bodies search for pairs; other colliders cost nothing here. Internal to engine/physics.
class Broadphase final : public btBroadphaseInterface
{
public:
	explicit Broadphase(PhysicsWorld::Impl &value) : space(value) {}
	~Broadphase() override;

	std::unique_ptr<btBroadphaseProxy> MakeProxy(btCollisionObject &object, LayerMask group, LayerMask mask);

	// A proxy body must outlive the pairs that refer to it. RemoveStalePairs removes those, then deletes it.
	void DeferDelete(std::unique_ptr<ProxyBody> proxyBody);
	void RemoveStalePairs(btDispatcher *dispatcher);

	// btBroadphaseInterface. Bullet creates proxies for dynamic bodies only.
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
	btBroadphaseProxy *ProxyOf(ColliderState3D &state);

	PhysicsWorld::Impl &space;
	btHashedOverlappingPairCache pairs;
	std::vector<btBroadphaseProxy *> bodies;
	std::vector<std::unique_ptr<ProxyBody>> pendingDeletes;
	int lastId = 0;
};

}
