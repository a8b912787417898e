#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include "engine/core/object/Fetch.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"
#include "engine/physics/collision/Query.h"
#include "engine/physics/collision/TriggerListener.h"

// Inside of the physics, for the sources of this folder only.
namespace Talvaro
{

class Application;
class ColliderSpace;

// Positions, sizes and speeds beyond these are mistakes: single floats and the solvers fail long before.
inline constexpr float LargestPosition = 1.0e5f;
inline constexpr float LargestSize = 1.0e5f;
inline constexpr float LargestSpeed = 1.0e4f;

inline bool IsWithin(Vector3 value, float limit)
{
	return glm::all(glm::lessThanEqual(glm::abs(value), Vector3(limit))); // false for what is no number
}

// What touches a listening collider.
struct TouchRecord
{
	std::uint64_t identity = 0; // of the other collider
	Ref<Collider> other;
	Ref<SceneObject> object;
	int layer = 0;          // when it entered
	std::uint32_t told = 0; // bits of the hearers who know of it
};

// A component that hears what a collider touches.
struct Hearer
{
	Ref<Component> component;
	TriggerListener *listener = nullptr;
	TriggerStayListener *stay = nullptr;
	LayerMask layers = 0;
};
inline constexpr std::size_t MostHearers = 32;

struct CollisionHearer
{
	Ref<Component> component;
	CollisionListener *listener = nullptr;
};

// One running collider: its shape as it stands in the world, and its place in the search trees.
struct ColliderState : ObjectWatcher
{
	explicit ColliderState(const Collider &value) : collider(const_cast<Collider &>(value)), object(&value.Self()) {}
	virtual ~ColliderState() = default;

	// Takes the shape's place, size and bounds from the object. False when they are beyond reason.
	virtual bool Update(bool isShapeNew) = 0;
	virtual bool Overlaps(const ColliderState &other) const = 0;

	void ObjectChanged(SceneObject &object, ObjectChange change) final;

	Collider &collider;
	const SceneObject *object;
	ColliderSpace *space = nullptr;
	Bounds bounds;

	// The body that it belongs to; kept by the world of its dimension.
	Component *body = nullptr;
	bool isGround = false; // no body and no agent moves it: one can stand on it, and walkers go round it

	btDbvtNode *leaf = nullptr;
	std::uint64_t identity = 0;
	int layer = 0;
	bool isTrigger = false;
	bool isSound = false; // has a usable shape and place

	// What changed since the last update.
	std::int32_t changedIndex = -1;
	std::uint8_t changes = 0;
	std::uint32_t movedAt = 0; // step after which it last changed
	bool wasRefused = false;

	// Listening.
	std::vector<Hearer> hearers;
	std::vector<CollisionHearer> collisionHearers;
	LayerMask interest = 0;
	std::int32_t listeningIndex = -1;
	std::uint32_t checkedAt = 0;
	std::vector<TouchRecord> touches; // by identity
};

// All running colliders of one peer and dimension: finds them by place and layer, and tells listeners what touches
// what.
class ColliderSpace
{
public:
	explicit ColliderSpace(Application &app);
	virtual ~ColliderSpace();

	static const ColliderState *StateOf(const Collider &collider) { return collider.state.get(); }
	// A collider as it would stand in the world, also one that does not take part; none when its values are unusable.
	static std::unique_ptr<ColliderState> Read(const Collider &collider);

	void Add(Collider &collider);
	void Remove(Collider &collider);
	void MarkChanged(ColliderState &state, ObjectChange change)
	{
		MarkChanged(state, static_cast<std::uint8_t>(change));
	}
	void MarkShapeChanged(ColliderState &state) { MarkChanged(state, ShapeChange); }
	// All colliders on an object and below may have another body now.
	void MarkBodyChanged(SceneObject &object);

	// Brings all that changed up to date. Cheap when nothing did.
	void Update()
	{
		if (!changed.empty())
			UpdateChanged();
	}

	// What the solver found in this step: two colliders with a contact. The normal points away from the second one, the
	// impulse is what the first one got.
	void AddCollision(ColliderState &one, ColliderState &other, Vector3 point, Vector3 normal, Vector3 impulse,
					  bool isAwake);

	// Notices of what collided, entered, stayed and left, once for each physics step.
	void Notify();

	bool LayersMeet(int a, int b) const { return meets[a & 31] >> (b & 31) & 1; }
	void SetLayersMeet(int a, int b, bool value);
	LayerMask LayersMeeting(int layer) const { return meets[layer]; }

	// Calls visit(ColliderState &) for all colliders whose bounds, or a little more, overlap the given ones.
	template <class F> void Visit(const Bounds &bounds, LayerMask layers, bool solids, bool triggers, F &&visit) const;
	// Along a ray with a length of 1 for its direction, for bounds grown by `margin`. visit returns how far the ray
	// still needs to go: nearer colliders tend to come first.
	template <class F>
	void VisitRay(Vector3 origin, Vector3 direction, float length, Vector3 margin, LayerMask layers, bool triggers,
				  F &&visit) const;

	// Where ground has been so far: mostly not where all the characters are.
	LayerMask GroundLayers() const { return groundLayers; }

	Application &app;
	std::uint32_t step = 1;

protected:
	// The running body that a collider belongs to.
	virtual Component *FindBody(const Collider &collider) const = 0;
	// After a collider came or changed. `before` are its bounds until now; `changes` as in its state.
	virtual void OnUpdated(ColliderState &state, const Bounds &before, std::uint8_t changes) = 0;
	virtual void OnRemoving(ColliderState &state) = 0;

	// Beside the bits of ObjectChange.
	static constexpr std::uint8_t ShapeChange = 64;
	static constexpr std::uint8_t BodyChange = 128; // set when it came to or left a body

private:
	enum class NoticeKind
	{
		Enter,
		Stay,
		Exit,
	};
	struct Notice
	{
		NoticeKind kind;
		Hearer hearer;
		TriggerTouch touch;
	};

	void MarkChanged(ColliderState &state, std::uint8_t changes);
	struct Found
	{
		ColliderState *own, *other;
		Collision collision;
	};
	using ColliderPair = std::pair<std::uint64_t, std::uint64_t>;

	void TellCollisions();
	void UpdateChanged();
	void UpdateState(ColliderState &state);
	void UpdateHearers(ColliderState &state);
	void FindTouches(ColliderState &state);
	void TellExit(const ColliderState &state, const TouchRecord &record);
	void Deliver(const Notice &notice);
	int Bucket(const ColliderState &state) const { return state.layer * 2 + state.isTrigger; }
	void Insert(ColliderState &state);
	void TakeOut(ColliderState &state);

	std::array<btDbvt, LayerCount * 2> trees;     // by layer, solid ones and triggers apart
	LayerMask solidLayers = 0, triggerLayers = 0; // whose trees hold anything
	LayerMask groundLayers = 0;
	std::array<LayerMask, LayerCount> meets = []
	{
		std::array<LayerMask, LayerCount> all;
		all.fill(AllLayers);
		return all;
	}();

	std::vector<ColliderState *> changed;
	std::vector<ColliderState *> listening;
	std::vector<Notice> notices;
	std::vector<Notice> delivering;
	std::vector<TouchRecord> found;
	std::vector<Found> collisions;
	std::vector<ColliderPair> colliding, collidedBefore; // with a listener on the first one's side
};

// --- templates of this page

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

// Nodes still to be visited. On the stack of the caller, since queries may run inside each other.
struct NodeStack
{
	const btDbvtNode *fixed[128];
	std::vector<const btDbvtNode *> more;
	int size = 0;

	void Push(const btDbvtNode *node)
	{
		if (size < 128)
			fixed[size] = node;
		else
			more.push_back(node);
		++size;
	}
	const btDbvtNode *Pop()
	{
		--size;
		if (size < 128)
			return fixed[size];
		const btDbvtNode *node = more.back();
		more.pop_back();
		return node;
	}
};
}

template <class F>
void ColliderSpace::Visit(const Bounds &bounds, LayerMask layers, bool solids, bool triggers, F &&visit) const
{
	const btDbvtVolume volume = btDbvtVolume::FromMM(Detail::ToBullet(bounds.min), Detail::ToBullet(bounds.max));
	Detail::NodeStack nodes;
	for (int kind = 0; kind < 2; ++kind)
	{
		if (!(kind ? triggers : solids))
			continue;
		for (LayerMask rest = layers & (kind ? triggerLayers : solidLayers); rest; rest &= rest - 1)
		{
			nodes.Push(trees[__builtin_ctz(rest) * 2 + kind].m_root);
			while (nodes.size)
			{
				const btDbvtNode *node = nodes.Pop();
				if (!Intersect(node->volume, volume))
					continue;
				if (node->isinternal())
				{
					Fetch(node->childs[0]); // comes second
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
void ColliderSpace::VisitRay(Vector3 origin, Vector3 direction, float length, Vector3 margin, LayerMask layers,
							 bool triggers, F &&visit) const
{
	const Vector3 inverse = 1.0f / direction;
	// Where the ray enters a box, or beyond `length`.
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
					return AnyDistance;
				continue;
			}
			const float a = (low[axis] - origin[axis]) * inverse[axis];
			const float b = (high[axis] - origin[axis]) * inverse[axis];
			from = std::max(from, std::min(a, b));
			to = std::min(to, std::max(a, b));
		}
		return from <= to ? from : AnyDistance;
	};

	Detail::NodeStack nodes;
	for (int kind = 0; kind <= static_cast<int>(triggers); ++kind)
		for (LayerMask rest = layers & (kind ? triggerLayers : solidLayers); rest; rest &= rest - 1)
		{
			nodes.Push(trees[__builtin_ctz(rest) * 2 + kind].m_root);
			while (nodes.size)
			{
				const btDbvtNode *node = nodes.Pop();
				const float distance = entry(node);
				if (distance > length || distance == AnyDistance)
					continue;
				if (node->isinternal())
				{
					// The child whose centre lies nearer along the ray comes first.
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
