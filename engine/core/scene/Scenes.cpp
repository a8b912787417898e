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

// How long building may hold up a frame.
constexpr std::chrono::milliseconds buildTime{8};

}

Scenes::Scenes(Application &value) : app(value) {}
Scenes::~Scenes() = default;

SceneLoad Scenes::Load(std::string name)
{
	if (loading)
		loading->failed = loading->done = true; // its place is taken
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
	// The old scene never goes inside a step of one of its objects.
	co_await NextFrame{};
	if (state->done)
		co_return;

	std::unique_ptr<SceneObject> whole;
	if (!state->name.empty())
	{
		const ContentFiles::File *file = app.content.FindSceneFile(state->name);
		if (!file)
		{
			LogError("[Scenes] There is no scene \"{}\": the old one stays", state->name);
			end(true);
			co_return;
		}
		SceneBuilder builder(app.content);
		const Json *children = file->json.Find("children");
		whole.reset(new SceneObject(app, file->name));
		if (children && children->IsObject() && !file->json.Find("from"))
		{
			std::size_t built = 0;
			auto began = std::chrono::steady_clock::now();
			for (const auto &[childName, json] : children->Members())
			{
				builder.BuildChild(*file, childName, json, *whole);
				state->progress = static_cast<float>(++built) / static_cast<float>(children->Members().size() + 1);
				if (std::chrono::steady_clock::now() - began < buildTime)
					continue;
				co_await NextFrame{};
				if (state->done)
					co_return;
				began = std::chrono::steady_clock::now();
			}
		}
		else
			whole.reset(builder.Build(*file));
		builder.Finish();
	}
	std::vector<SceneObject *> objects;
	if (whole)
		objects.swap(whole->children);
	const std::string name = state->name;
	end(false);
	Replace(std::move(objects), name);
}

bool Scenes::LoadNow(const std::string &name)
{
	if (loading)
	{
		loading->failed = loading->done = true;
		loading = nullptr;
	}
	const ContentFiles::File *file = app.content.FindSceneFile(name);
	if (!file)
	{
		LogError("[Scenes] There is no scene \"{}\": the old one stays", name);
		return false;
	}
	if (isClearing)
	{
		Load(name);
		return true;
	}
	SceneBuilder builder(app.content);
	const std::unique_ptr<SceneObject> whole(builder.Build(*file));
	builder.Finish();
	Replace(std::exchange(whole->children, {}), name);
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
		const auto next =
			std::find_if(roots.begin(), roots.end(), [](SceneObject *root) { return !root->kept && !root->leaving; });
		if (next == roots.end())
			return;
		(*next)->DestroyNow();
	}
}

void Scenes::Replace(std::vector<SceneObject *> objects, const std::string &name)
{
	Clear();
	isClearing = false;
	activeName = name;
	for (SceneObject *object : objects)
		object->Attach(nullptr);
	SceneObject::Activate(objects);
	onChanged(activeName);
}

void Scenes::Keep(SceneObject &object)
{
	object.kept = true;
	const auto place = std::find(roots.begin(), roots.end(), &object);
	if (place == roots.end())
		return;
	const auto firstOther = std::find_if(roots.begin(), place, [](const SceneObject *root) { return !root->kept; });
	std::rotate(firstOther, place, place + 1);
	object.UpdateActive();
}

void Scenes::EndAll()
{
	isClearing = true;
	while (!roots.empty())
		roots.back()->DestroyNow();
}

namespace
{

SceneObject *FindIn(SceneObject &object, std::string_view name, bool includeInactive)
{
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
