#include "engine/physics/dynamics3d/Broadphase.h"

#include <algorithm>

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>
#include <LinearMath/btAabbUtil2.h>

namespace Talvaro
{

namespace
{

constexpr int deletedGroup = 0; // filter group of a proxy that awaits deletion

}

Broadphase::~Broadphase() = default;

std::unique_ptr<btBroadphaseProxy> Broadphase::MakeProxy(btCollisionObject &object, LayerMask group, LayerMask mask)
{
	auto proxy = std::make_unique<btBroadphaseProxy>(btVector3(0, 0, 0), btVector3(0, 0, 0), &object,
													 static_cast<int>(group), static_cast<int>(mask));
	proxy->m_uniqueId = ++lastId;
	return proxy;
}

void Broadphase::DeferDelete(std::unique_ptr<ProxyBody> proxyBody)
{
	proxyBody->proxy->m_collisionFilterGroup = deletedGroup;
	pendingDeletes.push_back(std::move(proxyBody));
}

void Broadphase::RemoveStalePairs(btDispatcher *dispatcher)
{
	btBroadphasePairArray &all = pairs.getOverlappingPairArray();
	for (int i = all.size() - 1; i >= 0; --i) // backwards, because removal swaps with the last pair
	{
		btBroadphaseProxy *a = all[i].m_pProxy0, *b = all[i].m_pProxy1;
		if (a->m_collisionFilterGroup == deletedGroup || b->m_collisionFilterGroup == deletedGroup ||
			!TestAabbAgainstAabb2(a->m_aabbMin, a->m_aabbMax, b->m_aabbMin, b->m_aabbMax))
			pairs.removeOverlappingPair(a, b, dispatcher);
	}
	pendingDeletes.clear();
}

btBroadphaseProxy *Broadphase::createProxy(const btVector3 &low, const btVector3 &high, int, void *owner, int group,
										   int mask, btDispatcher *)
{
	auto proxy = MakeProxy(*static_cast<btCollisionObject *>(owner), static_cast<LayerMask>(group),
						   static_cast<LayerMask>(mask));
	proxy->m_aabbMin = low;
	proxy->m_aabbMax = high;
	bodies.push_back(proxy.get());
	return proxy.release();
}

void Broadphase::destroyProxy(btBroadphaseProxy *proxy, btDispatcher *dispatcher)
{
	std::erase(bodies, proxy);
	pairs.removeOverlappingPairsContainingProxy(proxy, dispatcher);
	delete proxy;
}

void Broadphase::setAabb(btBroadphaseProxy *proxy, const btVector3 &low, const btVector3 &high, btDispatcher *)
{
	proxy->m_aabbMin = low;
	proxy->m_aabbMax = high;
}

void Broadphase::getAabb(btBroadphaseProxy *proxy, btVector3 &low, btVector3 &high) const
{
	low = proxy->m_aabbMin;
	high = proxy->m_aabbMax;
}

btBroadphaseProxy *Broadphase::ProxyOf(ColliderState3D &state)
{
	if (state.attached && state.attached->IsDynamic())
		return state.attached->solverBody->getBroadphaseHandle();
	return space.UpdateProxyBody(state);
}

void Broadphase::rayTest(const btVector3 &from, const btVector3 &to, btBroadphaseRayCallback &callback,
						 const btVector3 &low, const btVector3 &high)
{
	btVector3 rayMin = from, rayMax = from;
	rayMin.setMin(to);
	rayMax.setMax(to);
	aabbTest(rayMin + low, rayMax + high, callback);
}

void Broadphase::aabbTest(const btVector3 &low, const btVector3 &high, btBroadphaseAabbCallback &callback)
{
	space.QueryAabb({Detail::FromBullet(low), Detail::FromBullet(high)}, AllLayers, true, false,
					[&](ColliderState &state)
					{
						if (btBroadphaseProxy *proxy = ProxyOf(static_cast<ColliderState3D &>(state)))
							callback.process(proxy);
					});
}

void Broadphase::calculateOverlappingPairs(btDispatcher *dispatcher)
{
	for (btBroadphaseProxy *proxy : bodies)
	{
		const auto *object = static_cast<const btCollisionObject *>(proxy->m_clientObject);
		if (!object->isActive() || proxy->m_collisionFilterMask == 0)
			continue;
		const Aabb bounds{Detail::FromBullet(proxy->m_aabbMin), Detail::FromBullet(proxy->m_aabbMax)};
		space.QueryAabb(bounds, static_cast<LayerMask>(proxy->m_collisionFilterMask), true, false,
						[&](ColliderState &state)
						{
							if (glm::any(glm::greaterThan(state.bounds.min, bounds.max)) ||
								glm::any(glm::lessThan(state.bounds.max, bounds.min)))
								return;
							btBroadphaseProxy *other = ProxyOf(static_cast<ColliderState3D &>(state));
							if (other && other != proxy)
								pairs.addOverlappingPair(proxy, other);
						});
	}
	RemoveStalePairs(dispatcher);
}

void Broadphase::getBroadphaseAabb(btVector3 &low, btVector3 &high) const
{
	low.setValue(-MaxPosition, -MaxPosition, -MaxPosition);
	high.setValue(MaxPosition, MaxPosition, MaxPosition);
}

}
