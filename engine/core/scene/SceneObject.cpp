/*
 * Implements the scene graph's nodes: activation and its callbacks, tree links, cached world
 * transforms, destruction and deep copying. Activation marks whole trees active, then runs
 * creation, then enabling; component callbacks may change the tree at any step, so the traversals
 * recheck flags and lists as they go. Transform setters and reparenting end in OnTransformChanged,
 * which invalidates cached world transforms and tells watchers. Destruction first invalidates
 * references, then disables, destroys and detaches, and leaves deletion to the UpdateScheduler.
 * Copies are built detached and without callbacks, then attached, placed and activated.
 */
#include "engine/core/scene/SceneObject.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"

namespace Talvaro
{

namespace
{

// Component-wise division that skips axes with a scale of 0.
Vector3 DivideScale(Vector3 value, Vector3 by)
{
	// An axis scaled to 0 cannot be inverted, so its value passes through undivided: (4, 6, 5) by
	// (2, 3, 0) gives (2, 2, 5).
	for (int i = 0; i < 3; ++i)
		if (by[i] != 0.0f)
			value[i] /= by[i];
	return value;
}

Routine DestroyLater(Ref<SceneObject> object, float delay)
{
	co_await Seconds{delay};
	// The Ref reads as null if the object was destroyed by other means during the wait.
	if (object)
		object->Destroy();
}

// Iterates over a list that the visitor may modify, restarting if the current element has moved. The visitor must be
// idempotent and returns false to stop.
template <class T, class F> void ForEachMutable(const std::vector<T *> &list, F callback)
{
	for (std::size_t i = 0; i < list.size();)
	{
		T *const element = list[i];
		if (!callback(*element))
			return;
		// With [A, B, C] and i = 1, a visitor of B that removes A leaves [B, C]. Slot 1 is no
		// longer B, so the walk restarts at 0 and visits B again before C. Appended elements are
		// reached without a restart.
		i = i < list.size() && list[i] == element ? i + 1 : 0;
	}
}

// Stops an exception at the component that threw it, so that the other components still get their
// callbacks and Activate still gets to lower activationDepth.
template <class F> void InvokeGuarded(Component &component, F callback)
{
	try
	{
		callback();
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
	// Runs no callbacks and does not unlink the object from its siblings. DestroyNow does both
	// before it hands the object over for deletion; trees that were never attached can be deleted
	// directly.
	for (Component *component : components)
		delete component;
	for (SceneObject *child : children)
		delete child;
}

SceneObject &SceneObject::Make(Application &app, std::string name, SceneObject *parent)
{
	auto *object = new SceneObject(app, std::move(name));
	object->Attach(parent);
	// The new object has activeSelf set, so its activation now depends on the parent, or on the
	// scene if it is a root.
	object->UpdateActive();
	return *object;
}

void SceneObject::SetLayer(int value, bool withChildren)
{
	// Out-of-range layers are clamped, not rejected: 40 becomes 31.
	layer = std::clamp(value, 0, LayerCount - 1);
	NotifyWatchers(ObjectChange::Layer);
	if (withChildren)
		for (SceneObject *child : children)
			child->SetLayer(value, true);
}

// --- Activation

void SceneObject::SetActive(bool value)
{
	if (activeSelf == value)
		return;
	activeSelf = value;
	UpdateActive();
}

// Brings `active` in line with the flags it derives from and runs the callbacks if it changed.
// Call it after changing activeSelf, the parent or persistence.
void SceneObject::UpdateActive()
{
	// A child follows its parent. Without a parent, the object must be a scene root, which keeps
	// detached trees inactive, and while the scene is being cleared only persistent roots qualify.
	const bool shouldBeActive = activeSelf && !isTemplate && !isDestroying &&
								(parent ? parent->active : isSceneRoot && (isPersistent || !app.scenes.isClearing));
	if (shouldBeActive == active)
		return;
	SceneObject *const self = this;
	if (shouldBeActive)
		Activate({&self, 1});
	else
		RunDisabling();
}

// The objects must already be attached, and their parents, if any, active. Each phase covers all
// the trees before the next one starts, so an OnEnable can rely on the OnCreate of objects in the
// other trees.
void SceneObject::Activate(std::span<SceneObject *const> objects)
{
	if (objects.empty())
		return;
	UpdateScheduler &scheduler = objects[0]->app.GetUpdateScheduler();
	// While this is above 0, SetParent records active objects that move. It is a counter because
	// callbacks can start nested activations.
	++scheduler.activationDepth;
	for (SceneObject *object : objects)
		if (object->activeSelf)
			object->MarkActive();
	for (SceneObject *object : objects)
		object->RunCreation();
	for (SceneObject *object : objects)
		object->RunEnabling();
	// Objects that a callback reparented out of these trees were missed by the traversal above.
	while (!scheduler.reparentedDuringActivation.empty())
	{
		// The list is taken before the callbacks run, since they may reparent more objects; the
		// outer loop then picks those up.
		const auto moved = std::exchange(scheduler.reparentedDuringActivation, {});
		for (SceneObject *object : moved)
			object->RunCreation();
		for (SceneObject *object : moved)
			object->RunEnabling();
	}
	--scheduler.activationDepth;
}

// Runs no component callbacks, so the children can be iterated directly. A child that is switched
// off keeps its whole subtree inactive.
void SceneObject::MarkActive()
{
	active = true;
	NotifyParentsWatchers();
	for (SceneObject *child : children)
		if (child->activeSelf && !child->isDestroying)
			child->MarkActive();
}

// The callbacks may add, reparent and destroy anything.
void SceneObject::RunCreation()
{
	if (!active)
		return;
	ForEachMutable(components,
				   [this](Component &component)
				   {
					   if (!component.created && !component.isDestroyPending)
					   {
						   // Set before the call, so that a restarted or nested traversal does not
						   // create the component twice. It stays set, so a later reactivation
						   // only enables.
						   component.created = true;
						   InvokeGuarded(component, [&] { component.OnCreate(); });
					   }
					   // Stops the walk once a callback has deactivated the object. Components not
					   // reached keep `created` unset and are created at the next activation.
					   return active;
				   });
	ForEachMutable(children, [this](SceneObject &child) { return child.RunCreation(), active; });
}

void SceneObject::RunEnabling()
{
	if (!active)
		return;
	ForEachMutable(components,
				   [this](Component &component)
				   {
					   // Components that are disabled or about to be destroyed have been created
					   // but do not start running.
					   if (component.created && component.enabled && !component.isDestroyPending)
						   component.SetRunning(true);
					   return active;
				   });
	ForEachMutable(children, [this](SceneObject &child) { return child.RunEnabling(), active; });
}

void SceneObject::RunDisabling()
{
	if (!active)
		return;
	// Cleared before the callbacks, so that they see the object as inactive and a reactivation
	// from one of them can be detected below.
	active = false;
	NotifyParentsWatchers();
	ForEachMutable(components,
				   [this](Component &component)
				   {
					   component.StopRoutines();
					   // Checked again because stopping the routines may already have reactivated
					   // the object.
					   if (!active)
						   component.SetRunning(false);
					   return !active; // stop if a callback reactivated the object
				   });
	if (!active)
		ForEachMutable(children, [this](SceneObject &child) { return child.RunDisabling(), !active; });
}

// --- Hierarchy

std::vector<SceneObject *> &SceneObject::Siblings() const
{
	// A detached object also gets the root list here, although it is not in it, so callers must
	// check for membership.
	return parent ? parent->children : app.scenes.roots;
}

// The object must be detached first, or it would end up in two sibling lists. Activation is left
// to the caller.
void SceneObject::Attach(SceneObject *value)
{
	parent = value;
	isSceneRoot = !value;
	Siblings().push_back(this);
	NotifyParentsWatchers();
	OnTransformChanged();
	// The new ancestors do not know yet that something below them is observed. Without this, their
	// moves would not reach the watchers in this subtree.
	if (watchers || hasObservedDescendant)
		MarkObserved();
	OnHierarchyChanged();
}

void SceneObject::Detach()
{
	if (parent || isSceneRoot)
		std::erase(Siblings(), this);
	// Sent after the removal but before the parent is cleared: the watchers are found through
	// `parent` and see the list without this object.
	NotifyParentsWatchers();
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

void SceneObject::SetParent(SceneObject *value, bool keepWorldTransform)
{
	// A detached object has a null parent too, so isSceneRoot decides whether a null value means
	// no change or a move into the scene.
	if (value == parent && (value || isSceneRoot))
		return;
	// IsDescendantOf is true for the object itself, so this rejects both self-parenting and
	// cycles.
	if (isDestroying || (value && (value->isDestroying || value->IsDescendantOf(*this))))
		return;
	if (isDestroyPending)
		app.GetUpdateScheduler().QueueDestroy(
			*this); // its destruction may have been queued only through the old parent
	// Copied, not referenced, because attaching to the new parent changes the world transform.
	const Transform before = World();
	Detach();
	Attach(value);
	if (keepWorldTransform)
	{
		SetPositionAndRotation(before.position, before.rotation);
		// A world scale of 4 under a parent with scale 2 becomes a local scale of 2.
		SetLocalScale(value ? DivideScale(before.scale, value->Scale()) : before.scale);
	}
	const bool wasActive = active;
	// Runs after the transform is final, so that callbacks see the object in its new place.
	UpdateActive();
	// An object that was active before and after the move got no callbacks from UpdateActive. If
	// an activation is under way, its traversal may now miss the object, so it is queued for
	// Activate. An object that just became active was handled by its own activation.
	if (UpdateScheduler &scheduler = app.GetUpdateScheduler(); wasActive && active && scheduler.activationDepth > 0)
		scheduler.reparentedDuringActivation.push_back(this);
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

SceneObject *SceneObject::FindDescendant(std::string_view objectName) const
{
	for (SceneObject *child : children)
	{
		// A child is tested before its subtree, and its subtree before the next sibling, so a
		// deeper match under the first child wins over the second child itself.
		if (child->name == objectName)
			return child;
		if (SceneObject *found = child->FindDescendant(objectName))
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
	// The index refers to the list without this object: in [A, B, C], moving A to 1 gives [B, A,
	// C], and moving it to 9 clamps to 2 and gives [B, C, A].
	siblings.insert(siblings.begin() + std::clamp(index, 0, static_cast<int>(siblings.size())), this);
	NotifyParentsWatchers();
}

bool SceneObject::IsDescendantOf(const SceneObject &other) const
{
	for (const SceneObject *object = this; object; object = object->parent)
		if (object == &other)
			return true;
	return false;
}

// --- Transform

void SceneObject::UpdateWorld() const
{
	transformDirty = false;
	if (!parent)
	{
		world = local;
		return;
	}
	// Now that a world transform is cached here, moves of the ancestors must reach this object to
	// invalidate it.
	MarkObserved();
	const Transform &parentWorld = parent->World();
	// Scale, then rotation, then translation: a local (1, 0, 0) under an unrotated parent at (10,
	// 0, 0) with scale 2 lands at (12, 0, 0).
	world.position = parentWorld.position + parentWorld.rotation * (parentWorld.scale * local.position);
	world.rotation = parentWorld.rotation * local.rotation;
	world.scale = parentWorld.scale * local.scale;
}

void SceneObject::OnTransformChanged()
{
	transformDirty = true;
	++transformVersion;
	NotifyWatchers(ObjectChange::Transform);
	// Clears the flag and lets the loop rebuild it. After one read of a child's transform, the
	// first move visits the children and the next ones return here, until a child is read again.
	// Only watchers keep the flag set across moves.
	if (!std::exchange(hasObservedDescendant, false))
		return;
	for (SceneObject *child : children)
	{
		child->OnTransformChanged();
		hasObservedDescendant |= child->watchers || child->hasObservedDescendant;
	}
}

void SceneObject::MarkObserved() const
{
	// A flagged ancestor implies that those above it are flagged too, so the walk can stop at the
	// first one.
	for (const SceneObject *ancestor = parent; ancestor && !ancestor->hasObservedDescendant;
		 ancestor = ancestor->parent)
		ancestor->hasObservedDescendant = true;
}

void SceneObject::OnHierarchyChanged()
{
	// Unlike transform changes, this visits the whole subtree, whether it is observed or not.
	NotifyWatchers(ObjectChange::Hierarchy);
	for (SceneObject *child : children)
		child->OnHierarchyChanged();
}

void SceneObject::NotifyWatchers(ObjectChange change)
{
	// The next link is read after the call, so a watcher must not unwatch itself from its
	// callback: the cleared link would end the loop early.
	for (ObjectWatcher *watcher = watchers; watcher; watcher = watcher->next)
		watcher->ObjectChanged(*this, change);
}

void SceneObject::NotifyParentsWatchers()
{
	for (ObjectWatcher *watcher = parent ? parent->watchers : nullptr; watcher; watcher = watcher->next)
		watcher->ChildrenChanged(*parent);
}

void SceneObject::Watch(ObjectWatcher &watcher)
{
	// The watcher holds its own list link, so it must not be on another object's list. The newest
	// watcher is notified first.
	watcher.next = watchers;
	watchers = &watcher;
	MarkObserved();
}

void SceneObject::Unwatch(ObjectWatcher &watcher)
{
	// Walks the links rather than the watchers, so the head needs no special case. An unknown
	// watcher is ignored. Ancestors keep their observed flag until their next move recomputes it.
	for (ObjectWatcher **link = &watchers; *link; link = &(*link)->next)
		if (*link == &watcher)
		{
			*link = watcher.next;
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
	// The conjugate is the inverse of a unit quaternion. For turns about one axis, a world angle
	// of 120 degrees under a parent at 90 gives a local angle of 30.
	SetLocalRotation(parent ? glm::conjugate(parent->Rotation()) * value : value);
}

void SceneObject::SetPositionAndRotation(Vector3 position, const Quaternion &rotation)
{
	local.position = parent ? parent->ToLocal(position) : position;
	local.rotation = parent ? glm::conjugate(parent->Rotation()) * rotation : rotation;
	// One notification for both values, where separate setters would send two.
	OnTransformChanged();
}

void SceneObject::SetLocalPosition(Vector3 value)
{
	local.position = value;
	OnTransformChanged();
}

void SceneObject::SetLocalRotation(const Quaternion &value)
{
	local.rotation = value;
	OnTransformChanged();
}

void SceneObject::SetLocalScale(Vector3 value)
{
	local.scale = value;
	OnTransformChanged();
}

Vector3 SceneObject::ToWorld(Vector3 localPoint) const
{
	const Transform &transform = World();
	return transform.position + transform.rotation * (transform.scale * localPoint);
}

Vector3 SceneObject::ToLocal(Vector3 worldPoint) const
{
	const Transform &transform = World();
	// Undoes ToWorld in reverse order: translation, rotation, then scale. On an axis with a scale
	// of 0 the original coordinate is lost.
	return DivideScale(glm::conjugate(transform.rotation) * (worldPoint - transform.position), transform.scale);
}

// --- Components

void SceneObject::AttachComponent(Component &component)
{
	component.object = this;
	components.push_back(&component);
}

Component &SceneObject::Add(const ClassType &componentType)
{
	// The object owns the component from here on and deletes it in its destructor.
	auto &component = static_cast<Component &>(*componentType.Make());
	AttachComponent(component);
	NotifyWatchers(ObjectChange::Components);
	// On an inactive object, `created` stays unset and OnCreate waits for the first activation.
	if (active)
	{
		component.created = true;
		InvokeGuarded(component, [&] { component.OnCreate(); });
		// OnCreate may have deactivated the object, or disabled or destroyed the component.
		if (active && component.enabled && !component.isDestroyPending)
			component.SetRunning(true);
	}
	return component;
}

// --- Destruction

void SceneObject::MarkDestroyed()
{
	// Marks the whole subtree before any callback runs, so that no Ref into it can be followed
	// while parts of it are being torn down.
	isDestroyPending = true;
	InvalidateReferences();
	for (Component *component : components)
	{
		component->isDestroyPending = true;
		component->InvalidateReferences();
	}
	for (SceneObject *child : children)
		child->MarkDestroyed();
}

void SceneObject::RunDestruction()
{
	isDestroying = true;
	InvalidateReferences(); // a callback may have added it since the others were marked
	ForEachMutable(components, [](Component &component) { return component.RunDestruction(), true; });
	ForEachMutable(children, [](SceneObject &child) { return child.RunDestruction(), true; });
}

void SceneObject::Destroy()
{
	if (isDestroyPending)
		return;
	MarkDestroyed();
	// The object stays in the hierarchy, and active, until the scheduler handles the queue.
	app.GetUpdateScheduler().QueueDestroy(*this);
}

void SceneObject::Destroy(float delay)
{
	// The routine's handle is dropped, so the caller cannot cancel the delay.
	static_cast<void>(DestroyLater(this, delay));
}

void SceneObject::DestroyNow()
{
	// Tests isDestroying, not isDestroyPending, so that an object already marked by Destroy can
	// still be torn down.
	if ((!parent && !isSceneRoot) || isDestroying)
		return; // already destroyed, or being destroyed
	// Set before the callbacks: from here on SetParent refuses the object and UpdateActive cannot
	// reactivate it.
	isDestroying = true;
	MarkDestroyed();
	RunDisabling();
	RunDestruction();
	Detach();
	// Callbacks or methods of this object may still be on the call stack, so it is not deleted
	// here.
	app.GetUpdateScheduler().DeferDelete(*this);
}

std::uint32_t SceneObject::TemplateId() const
{
	return templateId;
}

void SceneObject::MarkAsTemplate(std::uint32_t id)
{
	templateId = id;
	// Only the root gets the id, but every descendant gets the flag. The lambda takes itself as a
	// parameter in order to recurse.
	const auto mark = [](auto &self, SceneObject &object) -> void
	{
		object.isTemplate = true;
		for (SceneObject *child : object.children)
			self(self, *child);
	};
	mark(mark, *this);
}

// --- Instantiation

SceneObject &ObjectCopier::Copy(const SceneObject &original)
{
	// The whole tree is cloned before any field is copied, because a field may refer to an object
	// or component anywhere in it, and its counterpart must exist by then.
	SceneObject &copy = CloneHierarchy(original);
	CopyHierarchyFields(original);
	ClearCopyLinks(original);
	return copy;
}

SceneObject &ObjectCopier::CloneHierarchy(const SceneObject &from)
{
	auto &to = *new SceneObject(from.app, from.name);
	const_cast<SceneObject &>(from).copy = &to;
	to.tag = from.tag;
	to.layer = from.layer;
	to.local = from.local;
	// The children are linked without Attach, which would otherwise invalidate the world
	// transform.
	to.transformDirty = true;
	to.activeSelf = from.activeSelf;
	to.templateId = from.templateId;
	// A copy of a template points to that template, and a copy of an instance to the instance's
	// template. The isTemplate flag is not copied, so the copy can become active.
	to.original = from.isTemplate ? &from : from.original;
	to.components.reserve(from.components.size());
	for (Component *component : from.components)
	{
		auto &clone = static_cast<Component &>(*component->Type().Make());
		to.AttachComponent(clone);
		component->copy = &clone;
	}
	to.children.reserve(from.children.size());
	for (const SceneObject *child : from.children)
	{
		SceneObject &clone = CloneHierarchy(*child);
		clone.parent = &to;
		to.children.push_back(&clone);
	}
	return to;
}

void ObjectCopier::CopyHierarchyFields(const SceneObject &from)
{
	for (Component *component : from.components)
		Detail::CopyFields(component->copy, static_cast<Object *>(component), component->Type());
	for (const SceneObject *child : from.children)
		CopyHierarchyFields(*child);
}

void ObjectCopier::ClearCopyLinks(const SceneObject &from)
{
	// The links hold for one copy operation. Left in place, they could outlive the clones they
	// point to.
	const_cast<SceneObject &>(from).copy = nullptr;
	for (Component *component : from.components)
		component->copy = nullptr;
	for (const SceneObject *child : from.children)
		ClearCopyLinks(*child);
}

SceneObject &Instantiate(const SceneObject &original, const InstantiateOptions &options)
{
	SceneObject &copy = ObjectCopier::Copy(original);
	ObjectCopier::AttachCopy(copy, options);
	return copy;
}

void ObjectCopier::AttachCopy(SceneObject &copy, const InstantiateOptions &options)
{
	copy.Attach(options.parent);
	// The position is in world space, so the parent must be set first. Activation comes last, so
	// that OnCreate sees the final placement.
	if (options.position)
		copy.SetPosition(*options.position);
	if (options.rotation)
		copy.SetRotation(*options.rotation);
	// The option can only switch the copy off: a copy of an object that is itself switched off
	// stays so even with `active` true.
	if (!options.active)
		copy.activeSelf = false;
	copy.UpdateActive();
}

SceneObject &Instantiate(const SceneObject &original, Vector3 position, const Quaternion &rotation)
{
	return Instantiate(original, InstantiateOptions{.position = position, .rotation = rotation});
}

Component &Detail::InstantiateAt(const Component &original, const InstantiateOptions &options)
{
	return ObjectCopier::CopyAt(original, options);
}

Component &ObjectCopier::CopyAt(const Component &original, const InstantiateOptions &options)
{
	SceneObject &self = original.Self();
	SceneObject &copy = CloneHierarchy(self);
	CopyHierarchyFields(self);
	// Must be read before ClearCopyLinks resets it, which is why this repeats the steps of Copy
	// instead of calling it.
	auto &component = static_cast<Component &>(*original.copy);
	ClearCopyLinks(self);
	AttachCopy(copy, options);
	return component;
}

}
