#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include "engine/core/object/Object.h"
#include "engine/core/object/Prefetch.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"
#include "engine/physics/collision/Query.h"
#include "engine/physics/collision/TriggerListener.h"

// Internal to engine/physics.
namespace Talvaro
{

class Application;
class ColliderSpace;

// Limits for input validation. Float precision and the solvers break down well before them.
inline constexpr float MaxPosition = 1.0e5f;
inline constexpr float MaxSize = 1.0e5f;
inline constexpr float MaxSpeed = 1.0e4f;

inline bool IsWithin(Vector3 value, float limit)
{
	return glm::all(glm::lessThanEqual(glm::abs(value), Vector3(limit))); // false for NaN
}

// A collider that currently overlaps a collider with trigger listeners.
struct OverlapRecord
{
	std::uint64_t identity = 0; // of the other collider
	Ref<Collider> other;
	Ref<SceneObject> object;
	int layer = 0;                 // of the other collider, when last tested
	std::uint32_t enteredMask = 0; // bit i: listener i has received OnTriggerEnter
	bool isConfirmed = false;      // found again; only set during UpdateOverlaps
};

// A component that receives the trigger callbacks of a collider.
struct TriggerSubscriber
{
	Ref<Component> component;
	TriggerListener *listener = nullptr;
	TriggerStayListener *stay = nullptr;
	LayerMask layers = 0;
};
inline constexpr std::size_t MaxTriggerListeners = 32;

struct CollisionSubscriber
{
	Ref<Component> component;
	CollisionListener *listener = nullptr;
};

// Runtime state of a running collider: its world-space shape, its BVH leaf and its listeners.
struct ColliderState : ObjectWatcher
{
	explicit ColliderState(const Collider &value) : object(&value.Self()), collider(const_cast<Collider &>(value)) {}
	virtual ~ColliderState() = default;

	// Recomputes the world-space shape and AABB from the object's transform. False if they are out of range.
	virtual bool Update(bool isShapeDirty) = 0;
	virtual bool Overlaps(const ColliderState &other) const = 0;

	void ObjectChanged(SceneObject &object, ObjectChange change) final;

	// What a move reads comes first, in few cache lines.
	ColliderSpace *space = nullptr;
	const SceneObject *object;

	// Dirty tracking.
	std::int32_t changedIndex = -1;
	std::uint32_t movedAt = 0; // step of the last change
	std::uint8_t changes = 0;
	bool hasWarned = false;

	bool isStatic = false; // static geometry: not moved by a rigid body or a navigation agent
	bool isTrigger = false;
	bool isValid = false; // has a valid shape and transform
	int layer = 0;
	Aabb bounds;
	Aabb leafBounds; // larger
	btDbvtNode *leaf = nullptr;

	// The rigid body it is attached to, as found by the 2D or 3D world.
	Component *body = nullptr;
	Collider &collider;
	std::uint64_t identity = 0;

	// Trigger and collision listeners.
	std::vector<TriggerSubscriber> listeners;
	std::vector<CollisionSubscriber> collisionListeners;
	LayerMask listenerMask = 0; // union of the trigger listeners' layers
	std::int32_t listeningIndex = -1;
	std::uint32_t checkedAt = 0;
	std::vector<OverlapRecord> overlaps; // sorted by identity
};

// The broadphase of one peer's 2D or 3D world: all running colliders in dynamic AABB trees (BVHs, Bullet's btDbvt), one
// per layer for solid colliders and one for triggers. Serves queries, trigger detection and the solver, and dispatches
// trigger and collision callbacks.
class ColliderSpace
{
public:
	explicit ColliderSpace(Application &app);
	virtual ~ColliderSpace();

	static const ColliderState *StateOf(const Collider &collider) { return collider.state.get(); }
	// A world-space snapshot of a collider, running or not; null if its shape or transform is invalid.
	static std::unique_ptr<ColliderState> Snapshot(const Collider &collider);

	void Add(Collider &collider);
	void Remove(Collider &collider);
	void MarkChanged(ColliderState &state, ObjectChange change)
	{
		MarkChanged(state, static_cast<std::uint8_t>(change));
	}
	void MarkShapeChanged(ColliderState &state) { MarkChanged(state, ShapeChange); }
	// Makes the colliders on an object and its descendants look up their rigid body again.
	void MarkBodyChanged(SceneObject &object);

	// Refits all dirty colliders, unless there are none on these layers. A query for buildings doesn't have to wait for
	// the characters that have moved.
	void Update(LayerMask layers = AllLayers)
	{
		if (changedLayers & layers)
			UpdateChanged();
	}

	// Records a contact point from this step. The normal points away from `other`; the impulse is the one applied to
	// `one`.
	void AddCollision(ColliderState &one, ColliderState &other, Vector3 point, Vector3 normal, Vector3 impulse,
					  bool isAwake);

	// Dispatches the collision and trigger enter, stay and exit callbacks. Called once per physics step.
	void DispatchEvents();

	bool LayersCollide(int a, int b) const { return collisionMatrix[a & 31] >> (b & 31) & 1; }
	void SetLayersCollide(int a, int b, bool value);
	LayerMask CollisionMask(int layer) const { return collisionMatrix[layer]; }

	// AABB query: calls visit(ColliderState &) for every collider whose fat AABB overlaps `bounds`.
	template <class F>
	void QueryAabb(const Aabb &bounds, LayerMask layers, bool solids, bool triggers, F &&visit) const;
	// Ray query against the AABBs expanded by `margin`, roughly front to back. `direction` must be normalised. `visit`
	// returns the remaining ray length, which prunes the traversal.
	template <class F>
	void QueryRay(Vector3 origin, Vector3 direction, float length, Vector3 margin, LayerMask layers, bool triggers,
				  F &&visit) const;

	// The layers that have ever held static geometry. Lets ground queries skip the trees of characters.
	LayerMask StaticLayers() const { return staticLayers; }

	Application &app;
	std::uint32_t step = 1;

protected:
	// The running rigid body that a collider is attached to, or null.
	virtual Component *FindBody(const Collider &collider) const = 0;
	// Called after a collider was added or changed. `before` is its previous AABB, `changes` its dirty bits.
	virtual void OnUpdated(ColliderState &state, const Aabb &before, std::uint8_t changes) = 0;
	virtual void OnRemoving(ColliderState &state) = 0;

	// Dirty bits in addition to those of ObjectChange.
	static constexpr std::uint8_t ShapeChange = 64;
	static constexpr std::uint8_t BodyChange = 128; // attached to or detached from a rigid body

private:
	enum class EventKind
	{
		Enter,
		Stay,
		Exit,
	};
	struct PendingEvent
	{
		EventKind kind;
		TriggerSubscriber subscriber;
		TriggerEvent event;
	};

	void MarkChanged(ColliderState &state, std::uint8_t changes);
	struct PendingCollision
	{
		ColliderState *own, *other;
		Collision collision;
	};
	using ColliderPair = std::pair<std::uint64_t, std::uint64_t>;

	void DispatchCollisions();
	void UpdateChanged();
	void UpdateState(ColliderState &state);
	void UpdateListeners(ColliderState &state);
	void UpdateOverlaps(ColliderState &state);
	void QueueExit(const ColliderState &state, const OverlapRecord &record);
	void Dispatch(const PendingEvent &pending);
	int TreeIndex(const ColliderState &state) const { return state.layer * 2 + state.isTrigger; }
	void InsertLeaf(ColliderState &state);
	void MoveLeaf(ColliderState &state, const Aabb &before);
	void RemoveLeaf(ColliderState &state);

	std::array<btDbvt, LayerCount * 2> trees;     // indexed by TreeIndex
	LayerMask solidLayers = 0, triggerLayers = 0; // layers with a non-empty tree
	LayerMask staticLayers = 0;
	std::uint64_t rebalancedFrame = 0;
	std::array<LayerMask, LayerCount> collisionMatrix = []
	{
		std::array<LayerMask, LayerCount> all;
		all.fill(AllLayers);
		return all;
	}();

	std::vector<ColliderState *> changed;
	LayerMask changedLayers = 0;
	std::vector<ColliderState *> listening;
	std::vector<PendingEvent> pendingEvents;
	std::vector<PendingEvent> dispatching;
	std::vector<OverlapRecord> found;
	std::vector<PendingCollision> collisions;
	std::vector<ColliderPair> colliding, collidedBefore; // the first of each pair has a listener
};

// --- template implementations

namespace Detail
{
inline btVector3 ToBullet(Vector3 value)
{
	return {value.x, value.y, value.z};
}
inline Vector3 FromBullet(const btVector3 &value)
{
	return {value.x(), value.y(), value.z()};
}

// The stack of a BVH traversal. Each traversal has its own, because queries may nest.
struct NodeStack
{
	const btDbvtNode *fixed[128];
	std::vector<const btDbvtNode *> overflow;
	int size = 0;

	void Push(const btDbvtNode *node)
	{
		if (size < 128)
			fixed[size] = node;
		else
			overflow.push_back(node);
		++size;
	}
	const btDbvtNode *Pop()
	{
		--size;
		if (size < 128)
			return fixed[size];
		const btDbvtNode *node = overflow.back();
		overflow.pop_back();
		return node;
	}
};
}

template <class F>
void ColliderSpace::QueryAabb(const Aabb &bounds, LayerMask layers, bool solids, bool triggers, F &&visit) const
{
	const btDbvtVolume volume = btDbvtVolume::FromMM(Detail::ToBullet(bounds.min), Detail::ToBullet(bounds.max));
	Detail::NodeStack nodes;
	for (int kind = 0; kind < 2; ++kind)
	{
		if (!(kind ? triggers : solids))
			continue;
		for (LayerMask remaining = layers & (kind ? triggerLayers : solidLayers); remaining; remaining &= remaining - 1)
		{
			nodes.Push(trees[__builtin_ctz(remaining) * 2 + kind].m_root);
			while (nodes.size)
			{
				const btDbvtNode *node = nodes.Pop();
				if (!Intersect(node->volume, volume))
					continue;
				if (node->isinternal())
				{
					Prefetch(node->childs[0]); // visited second
					nodes.Push(node->childs[0]);
					nodes.Push(node->childs[1]);
				}
				else
					visit(*static_cast<ColliderState *>(node->data));
			}
		}
	}
}

template <class F>
void ColliderSpace::QueryRay(Vector3 origin, Vector3 direction, float length, Vector3 margin, LayerMask layers,
							 bool triggers, F &&visit) const
{
	const Vector3 inverse = 1.0f / direction;
	// Slab test: the distance at which the ray enters a node's AABB, or infinity on a miss.
	const auto entry = [&](const btDbvtNode *node)
	{
		const Vector3 low = Detail::FromBullet(node->volume.Mins()) - margin;
		const Vector3 high = Detail::FromBullet(node->volume.Maxs()) + margin;
		float from = 0.0f, to = length;
		for (int axis = 0; axis < 3; ++axis)
		{
			if (direction[axis] == 0.0f)
			{
				if (origin[axis] < low[axis] || origin[axis] > high[axis])
					return InfiniteDistance;
				continue;
			}
			const float a = (low[axis] - origin[axis]) * inverse[axis];
			const float b = (high[axis] - origin[axis]) * inverse[axis];
			from = std::max(from, std::min(a, b));
			to = std::min(to, std::max(a, b));
		}
		return from <= to ? from : InfiniteDistance;
	};

	Detail::NodeStack nodes;
	for (int kind = 0; kind <= static_cast<int>(triggers); ++kind)
		for (LayerMask remaining = layers & (kind ? triggerLayers : solidLayers); remaining; remaining &= remaining - 1)
		{
			nodes.Push(trees[__builtin_ctz(remaining) * 2 + kind].m_root);
			while (nodes.size)
			{
				const btDbvtNode *node = nodes.Pop();
				const float distance = entry(node);
				if (distance > length || distance == InfiniteDistance)
					continue;
				if (node->isinternal())
				{
					// Visit the nearer child first.
					const btVector3 between = node->childs[1]->volume.Center() - node->childs[0]->volume.Center();
					const int first = between.dot(Detail::ToBullet(direction)) > 0.0f ? 0 : 1;
					nodes.Push(node->childs[1 - first]);
					nodes.Push(node->childs[first]);
				}
				else
					length = std::min(length, visit(*static_cast<ColliderState *>(node->data)));
			}
		}
}

}
