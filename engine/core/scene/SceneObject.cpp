#include "engine/core/scene/SceneObject.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"

namespace Talvaro
{

namespace
{

// Divides where it can: an axis of scale 0 stays as it is.
Vector3 DivideScale(Vector3 value, Vector3 by)
{
	for (int i = 0; i < 3; ++i)
		if (by[i] != 0.0f)
			value[i] /= by[i];
	return value;
}

Routine DestroyLater(Ref<SceneObject> object, float delay)
{
	co_await Seconds{delay};
	if (object)
		object->Destroy();
}

// Goes over a list that the steps may change: begins again when a member has left its place. What was passed before has
// nothing left to do then. Ends when `step` gives false.
template <class T, class F> void Walk(const std::vector<T *> &list, F step)
{
	for (std::size_t i = 0; i < list.size();)
	{
		T *const member = list[i];
		if (!step(*member))
			return;
		i = i < list.size() && list[i] == member ? i + 1 : 0;
	}
}

template <class F> void Guarded(Component &component, F step)
{
	try
	{
		step();
	}
	catch (...)
	{
		Detail::ReportCallbackError(&component);
	}
}

}

SceneObject::SceneObject(Application &application, std::string objectName)
	: app(application), name(std::move(objectName))
{
}

SceneObject::~SceneObject()
{
	for (Component *component : components)
		delete component;
	for (SceneObject *child : children)
		delete child;
}

SceneObject &SceneObject::Make(Application &app, std::string name, SceneObject *parent)
{
	auto *object = new SceneObject(app, std::move(name));
	object->Attach(parent);
	object->UpdateActive();
	return *object;
}

void SceneObject::SetLayer(int value, bool withChildren)
{
	layer = std::clamp(value, 0, LayerCount - 1);
	Tell(ObjectChange::Layer);
	if (withChildren)
		for (SceneObject *child : children)
			child->SetLayer(value, true);
}

// --- activity

void SceneObject::SetActive(bool value)
{
	if (activeSelf == value)
		return;
	activeSelf = value;
	UpdateActive();
}

void SceneObject::UpdateActive()
{
	const bool shouldBe = activeSelf && !isTemplate && !leaving &&
						  (parent ? parent->active : isSceneRoot && (kept || !app.scenes.isClearing));
	if (shouldBe == active)
		return;
	SceneObject *const self = this;
	if (shouldBe)
		Activate({&self, 1});
	else
		RunDisabling();
}

void SceneObject::Activate(std::span<SceneObject *const> objects)
{
	if (objects.empty())
		return;
	SceneSteps &steps = objects[0]->app.GetSteps();
	++steps.activations;
	for (SceneObject *object : objects)
		if (object->activeSelf)
			object->MarkActive();
	for (SceneObject *object : objects)
		object->RunCreation();
	for (SceneObject *object : objects)
		object->RunEnabling();
	// What a step took out of these trees was not reached there.
	while (!steps.movedMeanwhile.empty())
	{
		const auto moved = std::exchange(steps.movedMeanwhile, {});
		for (SceneObject *object : moved)
			object->RunCreation();
		for (SceneObject *object : moved)
			object->RunEnabling();
	}
	--steps.activations;
}

void SceneObject::MarkActive()
{
	active = true;
	for (SceneObject *child : children)
		if (child->activeSelf)
			child->MarkActive();
}

// The steps may add, move and remove anything.
void SceneObject::RunCreation()
{
	if (!active)
		return;
	Walk(components,
		 [this](Component &component)
		 {
			 if (!component.created && !component.ending)
			 {
				 component.created = true;
				 Guarded(component, [&] { component.OnCreate(); });
			 }
			 return active;
		 });
	Walk(children, [this](SceneObject &child) { return child.RunCreation(), active; });
}

void SceneObject::RunEnabling()
{
	if (!active)
		return;
	Walk(components,
		 [this](Component &component)
		 {
			 if (component.created && component.enabled && !component.ending)
				 component.SetRunning(true);
			 return active;
		 });
	Walk(children, [this](SceneObject &child) { return child.RunEnabling(), active; });
}

void SceneObject::RunDisabling()
{
	if (!active)
		return;
	active = false;
	Walk(components,
		 [this](Component &component)
		 {
			 component.StopRoutines();
			 if (!active)
				 component.SetRunning(false);
			 return !active; // else a step has activated the object again
		 });
	if (!active)
		Walk(children, [this](SceneObject &child) { return child.RunDisabling(), !active; });
}

// --- family

std::vector<SceneObject *> &SceneObject::Siblings() const
{
	return parent ? parent->children : app.scenes.roots;
}

void SceneObject::Attach(SceneObject *value)
{
	parent = value;
	isSceneRoot = !value;
	Siblings().push_back(this);
	PlaceChanged();
	FamilyChanged();
}

void SceneObject::Detach()
{
	if (parent || isSceneRoot)
		std::erase(Siblings(), this);
	parent = nullptr;
	isSceneRoot = false;
}

SceneObject &SceneObject::Root()
{
	SceneObject *root = this;
	while (root->parent)
		root = root->parent;
	return *root;
}

void SceneObject::SetParent(SceneObject *value, bool keepWorldPlace)
{
	if (value == parent && (value || isSceneRoot))
		return;
	if (leaving || (value && (value->leaving || value->IsBelow(*this))))
		return;
	if (ending)
		app.GetSteps().End(*this); // it may have been about to end with the parent that it leaves now
	const Place before = World();
	Detach();
	Attach(value);
	if (keepWorldPlace)
	{
		SetPlace(before.position, before.rotation);
		SetLocalScale(value ? DivideScale(before.scale, value->Scale()) : before.scale);
	}
	const bool wasActive = active;
	UpdateActive();
	if (SceneSteps &steps = app.GetSteps(); wasActive && active && steps.activations > 0)
		steps.movedMeanwhile.push_back(this);
}

SceneObject *SceneObject::Child(int index) const
{
	return index >= 0 && static_cast<std::size_t>(index) < children.size() ? children[static_cast<std::size_t>(index)]
																		   : nullptr;
}

SceneObject *SceneObject::Child(std::string_view childName) const
{
	for (SceneObject *child : children)
		if (child->name == childName)
			return child;
	return nullptr;
}

SceneObject *SceneObject::FindBelow(std::string_view objectName) const
{
	for (SceneObject *child : children)
	{
		if (child->name == objectName)
			return child;
		if (SceneObject *found = child->FindBelow(objectName))
			return found;
	}
	return nullptr;
}

int SceneObject::SiblingIndex() const
{
	const auto &siblings = Siblings();
	return static_cast<int>(std::find(siblings.begin(), siblings.end(), this) - siblings.begin());
}

void SceneObject::SetSiblingIndex(int index)
{
	auto &siblings = Siblings();
	const auto from = std::find(siblings.begin(), siblings.end(), this);
	if (from == siblings.end())
		return;
	siblings.erase(from);
	siblings.insert(siblings.begin() + std::clamp(index, 0, static_cast<int>(siblings.size())), this);
}

bool SceneObject::IsBelow(const SceneObject &other) const
{
	for (const SceneObject *object = this; object; object = object->parent)
		if (object == &other)
			return true;
	return false;
}

// --- place

void SceneObject::UpdateWorld() const
{
	placeDirty = false;
	if (!parent)
	{
		world = local;
		return;
	}
	const Place &above = parent->World();
	world.position = above.position + above.rotation * (above.scale * local.position);
	world.rotation = above.rotation * local.rotation;
	world.scale = above.scale * local.scale;
}

void SceneObject::PlaceChanged()
{
	placeDirty = true;
	++placeVersion;
	Tell(ObjectChange::Place);
	for (SceneObject *child : children)
		child->PlaceChanged();
}

void SceneObject::FamilyChanged()
{
	Tell(ObjectChange::Family);
	for (SceneObject *child : children)
		child->FamilyChanged();
}

void SceneObject::Tell(ObjectChange change)
{
	for (ObjectWatcher *watcher = watchers; watcher; watcher = watcher->next)
		watcher->ObjectChanged(*this, change);
}

void SceneObject::Watch(ObjectWatcher &watcher)
{
	watcher.next = watchers;
	watchers = &watcher;
}

void SceneObject::Unwatch(ObjectWatcher &watcher)
{
	for (ObjectWatcher **place = &watchers; *place; place = &(*place)->next)
		if (*place == &watcher)
		{
			*place = watcher.next;
			watcher.next = nullptr;
			return;
		}
}

void SceneObject::SetPosition(Vector3 value)
{
	SetLocalPosition(parent ? parent->ToLocal(value) : value);
}

void SceneObject::SetRotation(const Quaternion &value)
{
	SetLocalRotation(parent ? glm::conjugate(parent->Rotation()) * value : value);
}

void SceneObject::SetPlace(Vector3 position, const Quaternion &rotation)
{
	local.position = parent ? parent->ToLocal(position) : position;
	local.rotation = parent ? glm::conjugate(parent->Rotation()) * rotation : rotation;
	PlaceChanged();
}

void SceneObject::SetLocalPosition(Vector3 value)
{
	local.position = value;
	PlaceChanged();
}

void SceneObject::SetLocalRotation(const Quaternion &value)
{
	local.rotation = value;
	PlaceChanged();
}

void SceneObject::SetLocalScale(Vector3 value)
{
	local.scale = value;
	PlaceChanged();
}

Vector3 SceneObject::ToWorld(Vector3 localPoint) const
{
	const Place &place = World();
	return place.position + place.rotation * (place.scale * localPoint);
}

Vector3 SceneObject::ToLocal(Vector3 worldPoint) const
{
	const Place &place = World();
	return DivideScale(glm::conjugate(place.rotation) * (worldPoint - place.position), place.scale);
}

// --- components

void SceneObject::Begin(Component &component)
{
	component.object = this;
	components.push_back(&component);
}

Component &SceneObject::Add(const ClassType &componentType)
{
	auto &component = static_cast<Component &>(*componentType.Make());
	Begin(component);
	Tell(ObjectChange::Components);
	if (active)
	{
		component.created = true;
		Guarded(component, [&] { component.OnCreate(); });
		if (active && component.enabled && !component.ending)
			component.SetRunning(true);
	}
	return component;
}

// --- end

void SceneObject::MarkDestroyed()
{
	ending = true;
	EndReferences();
	for (Component *component : components)
	{
		component->ending = true;
		component->EndReferences();
	}
	for (SceneObject *child : children)
		child->MarkDestroyed();
}

void SceneObject::RunDestruction()
{
	leaving = true;
	Walk(components, [](Component &component) { return component.RunDestruction(), true; });
	Walk(children, [](SceneObject &child) { return child.RunDestruction(), true; });
}

void SceneObject::Destroy()
{
	if (ending)
		return;
	MarkDestroyed();
	app.GetSteps().End(*this);
}

void SceneObject::Destroy(float delay)
{
	static_cast<void>(DestroyLater(this, delay));
}

void SceneObject::DestroyNow()
{
	if ((!parent && !isSceneRoot) || leaving)
		return; // gone already, or about to
	leaving = true;
	MarkDestroyed();
	RunDisabling();
	RunDestruction();
	Detach();
	app.GetSteps().Bury(*this);
}

std::uint32_t SceneObject::TemplateId() const
{
	return templateId;
}

void SceneObject::MarkAsTemplate(std::uint32_t id)
{
	templateId = id;
	const auto mark = [](auto &self, SceneObject &object) -> void
	{
		object.isTemplate = true;
		for (SceneObject *child : object.children)
			self(self, *child);
	};
	mark(mark, *this);
}

// --- copies

SceneObject &ObjectCopier::Copy(const SceneObject &original)
{
	SceneObject &copy = MakeTree(original);
	CopyTree(original);
	Forget(original);
	return copy;
}

SceneObject &ObjectCopier::MakeTree(const SceneObject &from)
{
	auto &to = *new SceneObject(from.app, from.name);
	const_cast<SceneObject &>(from).copy = &to;
	to.tag = from.tag;
	to.layer = from.layer;
	to.local = from.local;
	to.placeDirty = true;
	to.activeSelf = from.activeSelf;
	to.templateId = from.templateId;
	to.original = from.isTemplate ? &from : from.original;
	to.components.reserve(from.components.size());
	for (Component *component : from.components)
	{
		auto &made = static_cast<Component &>(*component->Type().Make());
		to.Begin(made);
		component->copy = &made;
	}
	to.children.reserve(from.children.size());
	for (const SceneObject *child : from.children)
	{
		SceneObject &made = MakeTree(*child);
		made.parent = &to;
		to.children.push_back(&made);
	}
	return to;
}

void ObjectCopier::CopyTree(const SceneObject &from)
{
	for (Component *component : from.components)
		Detail::CopyFields(component->copy, static_cast<Object *>(component), component->Type());
	for (const SceneObject *child : from.children)
		CopyTree(*child);
}

void ObjectCopier::Forget(const SceneObject &from)
{
	const_cast<SceneObject &>(from).copy = nullptr;
	for (Component *component : from.components)
		component->copy = nullptr;
	for (const SceneObject *child : from.children)
		Forget(*child);
}

SceneObject &Instantiate(const SceneObject &original, const Placement &placement)
{
	SceneObject &copy = ObjectCopier::Copy(original);
	ObjectCopier::Place(copy, placement);
	return copy;
}

void ObjectCopier::Place(SceneObject &copy, const Placement &placement)
{
	copy.Attach(placement.parent);
	if (placement.position)
		copy.SetPosition(*placement.position);
	if (placement.rotation)
		copy.SetRotation(*placement.rotation);
	if (!placement.active)
		copy.activeSelf = false;
	copy.UpdateActive();
}

SceneObject &Instantiate(const SceneObject &original, Vector3 position, const Quaternion &rotation)
{
	return Instantiate(original, Placement{.position = position, .rotation = rotation});
}

Component &Detail::InstantiateAt(const Component &original, const Placement &placement)
{
	return ObjectCopier::CopyAt(original, placement);
}

Component &ObjectCopier::CopyAt(const Component &original, const Placement &placement)
{
	SceneObject &self = original.Self();
	SceneObject &copy = MakeTree(self);
	CopyTree(self);
	auto &component = static_cast<Component &>(*original.copy);
	Forget(self);
	Place(copy, placement);
	return component;
}

}
