/*
 * Replaces the active scene, either over several frames through Load or at once through LoadNow,
 * and searches the root objects. Both paths build the new objects under a temporary root outside
 * the scene, then pass its children to Replace, which destroys the non-persistent roots, attaches
 * the new ones and activates them as a group. `loading` holds the latest asynchronous load; an
 * older one finds its state marked done when it resumes, and stops. `isClearing` keeps
 * non-persistent roots from being activated while the old scene is torn down.
 */
#include "engine/core/scene/Scenes.h"

#include <algorithm>
#include <chrono>

#include "engine/core/content/SceneBuilder.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// Time budget per frame for an asynchronous load.
constexpr std::chrono::milliseconds frameBudget{8};

}

Scenes::Scenes(Application &value) : app(value) {}
Scenes::~Scenes() = default;

SceneLoad Scenes::Load(std::string name)
{
	if (loading)
		loading->failed = loading->done = true; // superseded by this load
	SceneLoad load;
	load.state = loading = std::make_shared<SceneLoad::State>();
	load.state->name = std::move(name);
	load.routine = LoadRoutine(load.state);
	return load;
}

Routine Scenes::LoadRoutine(std::shared_ptr<SceneLoad::State> state)
{
	const auto end = [&](bool hasFailed)
	{
		state->failed = hasFailed;
		state->done = true;
		state->progress = 1.0f;
		if (loading == state)
			loading = nullptr;
	};
	// Wait a frame, so that the old scene is never destroyed inside one of its own callbacks.
	co_await NextFrame{};
	// A newer load may have taken over during the wait. The same check follows the other wait
	// below, where returning also deletes the partly built tree.
	if (state->done)
		co_return;

	std::unique_ptr<SceneObject> sceneRoot;
	if (!state->name.empty())
	{
		const ContentFiles::File *file = app.content.FindSceneFile(state->name);
		if (!file)
		{
			LogError("[Scenes] Scene \"{}\" not found: keeping the current scene", state->name);
			end(true);
			co_return;
		}
		SceneBuilder builder(app.content);
		const Json *children = file->json.Find("children");
		sceneRoot.reset(new SceneObject(app, file->name));
		if (children && children->IsObject() && !file->json.Find("from"))
		{
			std::size_t built = 0;
			auto sliceStart = std::chrono::steady_clock::now();
			for (const auto &[childName, json] : children->Members())
			{
				builder.BuildChild(*file, childName, json, *sceneRoot);
				// The extra 1 keeps progress below 1 until the load ends: three children give
				// 0.25, 0.5 and 0.75.
				state->progress = static_cast<float>(++built) / static_cast<float>(children->Members().size() + 1);
				// Checked after building, so each frame completes at least one child, even one
				// that exceeds the budget alone.
				if (std::chrono::steady_clock::now() - sliceStart < frameBudget)
					continue;
				co_await NextFrame{};
				if (state->done)
					co_return;
				sliceStart = std::chrono::steady_clock::now();
			}
		}
		else
			sceneRoot.reset(builder.Build(*file));
		builder.Finish();
	}
	std::vector<SceneObject *> objects;
	// Takes the children away from the temporary root, whose destructor would otherwise delete
	// them.
	if (sceneRoot)
		objects.swap(sceneRoot->children);
	const std::string name = state->name;
	// Ends the load before the callbacks in Replace run, so that a Load started by one of them
	// does not mark this one as failed.
	end(false);
	Replace(std::move(objects), name);
}

bool Scenes::LoadNow(const std::string &name)
{
	if (loading)
	{
		// A pending load is cancelled even if the scene requested here turns out not to exist.
		loading->failed = loading->done = true;
		loading = nullptr;
	}
	const ContentFiles::File *file = app.content.FindSceneFile(name);
	if (!file)
	{
		LogError("[Scenes] Scene \"{}\" not found: keeping the current scene", name);
		return false;
	}
	// Called from a callback of the scene being destroyed. The load is put off to a later frame,
	// so true here means accepted, not finished.
	if (isClearing)
	{
		Load(name);
		return true;
	}
	SceneBuilder builder(app.content);
	const std::unique_ptr<SceneObject> sceneRoot(builder.Build(*file));
	builder.Finish();
	Replace(std::exchange(sceneRoot->children, {}), name);
	return true;
}

void Scenes::Unload()
{
	if (!isClearing)
		Replace({}, {});
}

void Scenes::Clear()
{
	isClearing = true;
	while (true)
	{
		// Searches from the start each time, since callbacks may change the roots. A root that is
		// already being destroyed further up the call stack is skipped: DestroyNow would return at
		// once and the loop would not end.
		const auto next = std::find_if(roots.begin(), roots.end(),
									   [](SceneObject *root) { return !root->isPersistent && !root->isDestroying; });
		if (next == roots.end())
			return;
		(*next)->DestroyNow();
	}
}

void Scenes::Replace(std::vector<SceneObject *> objects, const std::string &name)
{
	Clear();
	// Clear leaves the flag set. It must be reset before the new objects' callbacks run, or roots
	// they create would stay inactive.
	isClearing = false;
	activeName = name;
	// All the objects are attached before any is activated, so that an OnCreate can find the
	// others.
	for (SceneObject *object : objects)
		object->Attach(nullptr);
	SceneObject::Activate(objects);
	onChanged(activeName);
}

void Scenes::MakePersistent(SceneObject &object)
{
	object.isPersistent = true;
	const auto found = std::find(roots.begin(), roots.end(), &object);
	if (found == roots.end())
		return;
	const auto firstOther =
		std::find_if(roots.begin(), found, [](const SceneObject *root) { return !root->isPersistent; });
	// Moves the object to the end of the persistent block at the front: with P persistent, making
	// B persistent turns [P, A, B] into [P, B, A].
	std::rotate(firstOther, found, found + 1);
	object.UpdateActive();
}

void Scenes::DestroyAll()
{
	// Stays set, so that callbacks cannot activate new non-persistent roots. Persistent roots are
	// destroyed too, the last root first.
	isClearing = true;
	while (!roots.empty())
		roots.back()->DestroyNow();
}

namespace
{

SceneObject *FindIn(SceneObject &object, std::string_view name, bool includeInactive)
{
	// An inactive object hides its whole subtree, as its descendants are inactive too.
	if (!includeInactive && !object.IsActive())
		return nullptr;
	if (object.Name() == name)
		return &object;
	for (SceneObject *child : object.Children())
		if (SceneObject *found = FindIn(*child, name, includeInactive))
			return found;
	return nullptr;
}

void FindTag(SceneObject &object, std::string_view tag, std::vector<SceneObject *> &found)
{
	if (!object.IsActive())
		return;
	// Objects without a tag count as "Untagged".
	if (object.Tag() == tag || (tag == "Untagged" && object.Tag().empty()))
		found.push_back(&object);
	for (SceneObject *child : object.Children())
		FindTag(*child, tag, found);
}

}

SceneObject *Scenes::Find(std::string_view name, bool includeInactive) const
{
	for (SceneObject *root : roots)
		if (SceneObject *found = FindIn(*root, name, includeInactive))
			return found;
	return nullptr;
}

std::vector<SceneObject *> Scenes::FindByTag(std::string_view tag) const
{
	std::vector<SceneObject *> found;
	for (SceneObject *root : roots)
		FindTag(*root, tag, found);
	return found;
}

}
