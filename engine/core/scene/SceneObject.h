#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/core/object/ClassType.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Application;

inline constexpr int LayerCount = 32;
namespace Layers
{
inline constexpr int Default = 0;
inline constexpr int TransparentEffects = 1;
inline constexpr int IgnoreRaycasts = 2; // skipped by raycasts that use the default layer mask
inline constexpr int Water = 4;
}

// The kinds of change reported to an ObjectWatcher.
enum class ObjectChange : std::uint8_t
{
	Transform = 1, // the world transform, possibly through an ancestor
	Layer = 2,
	Hierarchy = 4, // the object or an ancestor was reparented
	Components = 8,
};

// Observer that is notified synchronously of changes to an object. It may only record them, not modify the scene.
// Physics uses this to track colliders without polling.
class ObjectWatcher
{
public:
	virtual void ObjectChanged(SceneObject &object, ObjectChange change) = 0;
	// A child was added, removed, moved among its siblings, activated or deactivated.
	virtual void ChildrenChanged(SceneObject &object) {}

	const ObjectWatcher *Next() const { return next; } // of the same object

protected:
	~ObjectWatcher() = default;

private:
	friend class SceneObject;
	ObjectWatcher *next = nullptr;
};

// A node of the scene graph, with a name, a transform, components and children. Templates are scene objects too, but
// are outside the scene and never updated; see Content::Template and Instantiate.
class SceneObject final : public Object
{
public:
	// Creates an empty, active object at the scene root or under `parent`. The scene owns it.
	static SceneObject &Make(Application &app, std::string name, SceneObject *parent = nullptr);

	~SceneObject() override;

	Application &App() const { return app; }
	std::string DisplayName() const override { return name; }

	const std::string &Name() const { return name; }
	void SetName(std::string value) { name = std::move(value); }
	const std::string &Tag() const { return tag; }
	void SetTag(std::string value) { tag = std::move(value); }
	int Layer() const { return layer; }
	void SetLayer(int value, bool withChildren = false); // inactive children included

	// IsActiveSelf is the object's own flag; IsActive also requires all ancestors to be active.
	bool IsActiveSelf() const { return activeSelf; }
	bool IsActive() const { return active; }
	void SetActive(bool value);

	// Hierarchy. Children keep their order.
	SceneObject *Parent() const { return parent; }
	SceneObject &Root();
	void SetParent(SceneObject *value, bool keepWorldTransform = true);
	std::span<SceneObject *const> Children() const { return children; }
	SceneObject *Child(int index) const; // null if out of range
	SceneObject *Child(std::string_view childName) const;
	SceneObject *FindDescendant(std::string_view objectName) const; // depth first, inactive ones included
	int SiblingIndex() const;
	void SetSiblingIndex(int index);                     // clamped
	bool IsDescendantOf(const SceneObject &other) const; // true also for the object itself

	// World and local transform. The world transform is cached and recomputed lazily.
	Vector3 Position() const { return World().position; }
	Quaternion Rotation() const { return World().rotation; }
	Vector3 EulerAngles() const { return ToEuler(Rotation()); }
	Vector3 Scale() const { return World().scale; }
	Vector3 LocalPosition() const { return local.position; }
	Quaternion LocalRotation() const { return local.rotation; }
	Vector3 LocalScale() const { return local.scale; }
	void SetPosition(Vector3 value);
	void SetRotation(const Quaternion &value);
	void SetEulerAngles(Vector3 degrees) { SetRotation(FromEuler(degrees)); }
	void SetPositionAndRotation(Vector3 position, const Quaternion &rotation);
	void SetLocalPosition(Vector3 value);
	void SetLocalRotation(const Quaternion &value);
	void SetLocalScale(Vector3 value);
	Vector3 Forward() const { return Rotation() * Talvaro::Forward; }
	Vector3 Right() const { return Rotation() * Talvaro::Right; }
	Vector3 Up() const { return Rotation() * Talvaro::Up; }
	Vector3 ToWorld(Vector3 localPoint) const;
	Vector3 ToLocal(Vector3 worldPoint) const;
	static constexpr std::size_t TransformSize = 128; // to prefetch before a root is moved or its position read
	// Incremented whenever the world transform may have changed. Compare it to detect movement.
	std::uint32_t TransformVersion() const
	{
		World(); // an unread transform is not told of its ancestors' moves
		return transformVersion;
	}

	// A watcher observes one object at a time and must be removed before either is destroyed.
	void Watch(ObjectWatcher &watcher);
	void Unwatch(ObjectWatcher &watcher);
	const ObjectWatcher *FirstWatcher() const { return watchers; }

	// Components, in the order in which they were written or added. T is a class or an interface.
	std::span<Component *const> Components() const { return components; }
	template <class T> T &Add() { return static_cast<T &>(Add(TypeOf<T>())); }
	Component &Add(const ClassType &type);
	template <class T> T *Get() const;
	template <class T> T &GetOrAdd();
	template <class T> std::vector<T *> GetAll() const;
	// Searches this object and its descendants, depth first.
	template <class T> T *GetInChildren(bool includeInactive = false) const;
	template <class T> std::vector<T *> GetAllInChildren(bool includeInactive = false) const;
	// Searches this object, then its ancestors.
	template <class T> T *GetInParents(bool includeInactive = true) const;

	// Destroys the object and its descendants at the end of the frame. Every Ref to them reads as null immediately.
	void Destroy();
	void Destroy(float delay); // in seconds of game time
	// Detaches the object and removes it from all lookups immediately.
	void DestroyNow();

	// The template that this object was instantiated from, or null.
	const SceneObject *Template() const { return original; }
	// A hash of the template's name, stable across processes and builds. 0 if there is no template.
	std::uint32_t TemplateId() const;

private:
	friend class Component;
	friend class Scenes;
	friend class Content;
	friend class SceneBuilder;
	friend class UpdateScheduler;
	friend class ObjectCopier;

	struct Transform
	{
		Vector3 position = Zero;
		Quaternion rotation = IdentityRotation;
		Vector3 scale = One;
	};

	SceneObject(Application &app, std::string name);

	const Transform &World() const
	{
		if (isSceneRoot)
			return local;
		if (transformDirty)
			UpdateWorld();
		return world;
	}
	void UpdateWorld() const;
	void OnTransformChanged();
	void MarkObserved() const;
	void OnHierarchyChanged();
	void NotifyWatchers(ObjectChange change);
	void NotifyParentsWatchers();
	void Attach(SceneObject *value);
	void Detach();
	std::vector<SceneObject *> &Siblings() const;
	void UpdateActive();                                         // runs the callbacks of an activation change
	static void Activate(std::span<SceneObject *const> objects); // every OnCreate before any OnEnable
	void MarkActive();
	void RunCreation();
	void RunEnabling();
	void RunDisabling();
	void MarkDestroyed();
	void RunDestruction();
	void MarkAsTemplate(std::uint32_t id);
	void AttachComponent(Component &component); // without running callbacks
	template <class T, class F> bool VisitSubtree(bool includeInactive, F &&visit) const;

	// What a move touches comes first, in TransformSize bytes: it reaches thousands of objects in a frame.
	Application &app;
	SceneObject *parent = nullptr;
	ObjectWatcher *watchers = nullptr;
	std::uint32_t transformVersion = 0;
	int layer = Layers::Default;
	mutable bool transformDirty = false;
	// A descendant has a watcher or a valid world transform. Without one, a move need not visit the children: a server
	// moves thousands of characters whose sockets nobody reads.
	mutable bool hasObservedDescendant = false;
	bool activeSelf = true;
	bool active = false;
	bool isTemplate = false;
	bool isSceneRoot = false;
	bool isPersistent = false;     // survives scene changes
	bool isDestroyPending = false; // destruction was requested
	bool isDestroying = false;     // OnDisable and OnDestroy are running or have run
	Transform local;
	mutable Transform world;             // of a child; a root's is `local`
	std::vector<Component *> components; // owned
	std::vector<SceneObject *> children; // owned
	std::string name;
	std::string tag;
	const SceneObject *original = nullptr;
	std::uint32_t templateId = 0;
};

// Without a position or rotation, the copy keeps the original's local values.
struct InstantiateOptions
{
	SceneObject *parent = nullptr;
	std::optional<Vector3> position = {}; // world space
	std::optional<Quaternion> rotation = {};
	bool active = true; // false: the copy gets no callbacks until it is activated
};

// Deep-copies a template or a live object. Internal references are remapped to the copy. OnCreate and OnEnable have run
// when the call returns.
SceneObject &Instantiate(const SceneObject &original, const InstantiateOptions &options = {});
SceneObject &Instantiate(const SceneObject &original, Vector3 position, const Quaternion &rotation = IdentityRotation);
// Instantiates the component's object and returns the corresponding component of the copy.
template <class T> T &Instantiate(const T &original, const InstantiateOptions &options = {});
template <class T> T &Instantiate(const T &original, Vector3 position, const Quaternion &rotation = IdentityRotation);

// --- Template definitions

template <class T> T *SceneObject::Get() const
{
	for (Component *component : components)
		if (T *found = component->Type().Cast<T>(component))
			return found;
	return nullptr;
}

template <class T> T &SceneObject::GetOrAdd()
{
	T *found = Get<T>();
	return found ? *found : Add<T>();
}

template <class T> std::vector<T *> SceneObject::GetAll() const
{
	std::vector<T *> found;
	for (Component *component : components)
		if (T *match = component->Type().Cast<T>(component))
			found.push_back(match);
	return found;
}

template <class T, class F> bool SceneObject::VisitSubtree(bool includeInactive, F &&visit) const
{
	if (!includeInactive && !active)
		return false;
	for (Component *component : components)
		if (T *found = component->Type().Cast<T>(component))
			if (visit(found))
				return true;
	for (const SceneObject *child : children)
		if (child->VisitSubtree<T>(includeInactive, visit))
			return true;
	return false;
}

template <class T> T *SceneObject::GetInChildren(bool includeInactive) const
{
	T *result = nullptr;
	VisitSubtree<T>(includeInactive, [&](T *found) { return (result = found) != nullptr; });
	return result;
}

template <class T> std::vector<T *> SceneObject::GetAllInChildren(bool includeInactive) const
{
	std::vector<T *> result;
	VisitSubtree<T>(includeInactive, [&](T *found) { return result.push_back(found), false; });
	return result;
}

template <class T> T *SceneObject::GetInParents(bool includeInactive) const
{
	for (const SceneObject *object = this; object; object = object->parent)
		if (includeInactive || object->active)
			if (T *found = object->Get<T>())
				return found;
	return nullptr;
}

template <class T> T *Component::Get() const
{
	return object->Get<T>();
}
template <class T> T &Component::GetOrAdd() const
{
	return object->GetOrAdd<T>();
}
template <class T> T *Component::GetInChildren(bool includeInactive) const
{
	return object->GetInChildren<T>(includeInactive);
}
template <class T> T *Component::GetInParents(bool includeInactive) const
{
	return object->GetInParents<T>(includeInactive);
}
inline Vector3 Component::Position() const
{
	return object->Position();
}
inline void Component::SetPosition(Vector3 position) const
{
	object->SetPosition(position);
}
inline Quaternion Component::Rotation() const
{
	return object->Rotation();
}
inline void Component::SetRotation(const Quaternion &rotation) const
{
	object->SetRotation(rotation);
}
inline Application &Component::App() const
{
	return object->App();
}

namespace Detail
{
Component &InstantiateAt(const Component &original, const InstantiateOptions &options);
}

template <class T> T &Instantiate(const T &original, const InstantiateOptions &options)
{
	return static_cast<T &>(Detail::InstantiateAt(original, options));
}

template <class T> T &Instantiate(const T &original, Vector3 position, const Quaternion &rotation)
{
	return Instantiate(original, InstantiateOptions{.position = position, .rotation = rotation});
}

}
