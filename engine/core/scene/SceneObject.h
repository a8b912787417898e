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
inline constexpr int IgnoreRays = 2; // by rays without a mask of their own
inline constexpr int Water = 4;
}

// What a watcher of an object is told of.
enum class ObjectChange : std::uint8_t
{
	Place = 1, // in the world, perhaps through a parent
	Layer = 2,
	Family = 4, // it, or one of its parents, has another parent
	Components = 8,
};

// Hears of changes at once, inside the call that makes them, and may only take note of them. Physics follows its
// colliders this way, without looking at each of them all the time.
class ObjectWatcher
{
public:
	virtual void ObjectChanged(SceneObject &object, ObjectChange change) = 0;

protected:
	~ObjectWatcher() = default;

private:
	friend class SceneObject;
	ObjectWatcher *next = nullptr;
};

// A thing in a scene: a name, a place in space, components and children.
// Templates are such objects too, kept aside and never stepped; see Content::Template and Instantiate.
class SceneObject final : public Object
{
public:
	// Makes an empty, active object in the active scene, or below `parent`. Its owner is the scene.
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

	// The object's own flag, and whether it and all its parents are active.
	bool IsActiveSelf() const { return activeSelf; }
	bool IsActive() const { return active; }
	void SetActive(bool value);

	// Family. Children keep their order.
	SceneObject *Parent() const { return parent; }
	SceneObject &Root();
	void SetParent(SceneObject *value, bool keepWorldPlace = true);
	std::span<SceneObject *const> Children() const { return children; }
	SceneObject *Child(int index) const; // none outside the range
	SceneObject *Child(std::string_view childName) const;
	SceneObject *FindBelow(std::string_view objectName) const; // depth first, inactive ones included
	int SiblingIndex() const;
	void SetSiblingIndex(int index);              // clamped
	bool IsBelow(const SceneObject &other) const; // or the same

	// Place in the world and below the parent.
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
	void SetPlace(Vector3 position, const Quaternion &rotation);
	void SetLocalPosition(Vector3 value);
	void SetLocalRotation(const Quaternion &value);
	void SetLocalScale(Vector3 value);
	Vector3 Forward() const { return Rotation() * Talvaro::Forward; }
	Vector3 Right() const { return Rotation() * Talvaro::Right; }
	Vector3 Up() const { return Rotation() * Talvaro::Up; }
	Vector3 ToWorld(Vector3 localPoint) const;
	Vector3 ToLocal(Vector3 worldPoint) const;
	// Rises whenever the place in the world may have changed: compare it to find out who moved.
	std::uint32_t PlaceVersion() const { return placeVersion; }

	// A watcher watches one object at a time and stops before either of them ends.
	void Watch(ObjectWatcher &watcher);
	void Unwatch(ObjectWatcher &watcher);

	// Components, in the order in which they were written or added. T is a class or an interface.
	std::span<Component *const> Components() const { return components; }
	template <class T> T &Add() { return static_cast<T &>(Add(TypeOf<T>())); }
	Component &Add(const ClassType &type);
	template <class T> T *Get() const;
	template <class T> T &GetOrAdd();
	template <class T> std::vector<T *> GetAll() const;
	// On this object or below, depth first.
	template <class T> T *GetInChildren(bool includeInactive = false) const;
	template <class T> std::vector<T *> GetAllInChildren(bool includeInactive = false) const;
	// On this object or the nearest above.
	template <class T> T *GetInParents(bool includeInactive = true) const;

	// At the end of the frame, with everything below. References read as none from the call on.
	void Destroy();
	void Destroy(float delay); // in seconds of game time
	// Leaves its parent and all look-ups at once.
	void DestroyNow();

	// The template this object was copied from, if any; for a template itself, none.
	const SceneObject *Template() const { return original; }
	// Same in every process, run and build: made from the template's name. 0 for objects without a template.
	std::uint32_t TemplateId() const;
	bool IsTemplate() const { return isTemplate; }

private:
	friend class Component;
	friend class Scenes;
	friend class Content;
	friend class SceneBuilder;
	friend class SceneSteps;
	friend class ObjectCopier;

	struct Place
	{
		Vector3 position = Zero;
		Quaternion rotation = NoRotation;
		Vector3 scale = One;
	};

	SceneObject(Application &app, std::string name);

	const Place &World() const
	{
		if (placeDirty)
			UpdateWorld();
		return world;
	}
	void UpdateWorld() const;
	void PlaceChanged();
	void FamilyChanged();
	void Tell(ObjectChange change);
	void Attach(SceneObject *value);
	void Detach();
	std::vector<SceneObject *> &Siblings() const;
	void UpdateActive();                                         // runs the steps that follow from a change
	static void Activate(std::span<SceneObject *const> objects); // each step for all of them before the next
	void MarkActive();
	void RunCreation();
	void RunEnabling();
	void RunDisabling();
	void MarkDestroyed();
	void RunDestruction();
	void MarkAsTemplate(std::uint32_t id);
	void Begin(Component &component); // as a part of this object, without any step
	template <class T, class F> bool VisitBelow(bool includeInactive, F &&visit) const;

	Application &app;
	std::string name;
	std::string tag;
	SceneObject *parent = nullptr;
	std::vector<SceneObject *> children; // owned
	std::vector<Component *> components; // owned
	Place local;
	mutable Place world;
	const SceneObject *original = nullptr;
	ObjectWatcher *watchers = nullptr;
	std::uint32_t placeVersion = 0;
	std::uint32_t templateId = 0;
	int layer = Layers::Default;
	mutable bool placeDirty = false;
	bool activeSelf = true;
	bool active = false;
	bool isTemplate = false;
	bool isSceneRoot = false;
	bool kept = false;    // across scene changes
	bool ending = false;  // at the end of the frame
	bool leaving = false; // its last steps are running or have run
};

// Where a copy goes. Without position and rotation it keeps those of the original below the parent.
struct Placement
{
	SceneObject *parent = nullptr;
	std::optional<Vector3> position = {}; // in the world
	std::optional<Quaternion> rotation = {};
	bool active = true; // false: the copy starts inactive and gets no step before it is activated
};

// Copies a template or a living object with everything below it. References inside it point into the copy afterwards.
// The copy's creation and enabled steps have run when the call returns.
SceneObject &Instantiate(const SceneObject &original, const Placement &placement = {});
SceneObject &Instantiate(const SceneObject &original, Vector3 position, const Quaternion &rotation = NoRotation);
// The same, named by a component: returns that component of the copy.
template <class T> T &Instantiate(const T &original, const Placement &placement = {});
template <class T> T &Instantiate(const T &original, Vector3 position, const Quaternion &rotation = NoRotation);

// --- templates of this page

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

template <class T, class F> bool SceneObject::VisitBelow(bool includeInactive, F &&visit) const
{
	if (!includeInactive && !active)
		return false;
	for (Component *component : components)
		if (T *found = component->Type().Cast<T>(component))
			if (visit(found))
				return true;
	for (const SceneObject *child : children)
		if (child->VisitBelow<T>(includeInactive, visit))
			return true;
	return false;
}

template <class T> T *SceneObject::GetInChildren(bool includeInactive) const
{
	T *result = nullptr;
	VisitBelow<T>(includeInactive, [&](T *found) { return (result = found) != nullptr; });
	return result;
}

template <class T> std::vector<T *> SceneObject::GetAllInChildren(bool includeInactive) const
{
	std::vector<T *> result;
	VisitBelow<T>(includeInactive, [&](T *found) { return result.push_back(found), false; });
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
Component &InstantiateAt(const Component &original, const Placement &placement);
}

template <class T> T &Instantiate(const T &original, const Placement &placement)
{
	return static_cast<T &>(Detail::InstantiateAt(original, placement));
}

template <class T> T &Instantiate(const T &original, Vector3 position, const Quaternion &rotation)
{
	return Instantiate(original, Placement{.position = position, .rotation = rotation});
}

}
