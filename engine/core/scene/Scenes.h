#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

class Application;

// Handle to an asynchronous scene load. Poll it or co_await it.
class SceneLoad
{
public:
	float Progress() const { return state ? state->progress : 1.0f; }
	bool IsDone() const { return !state || state->done; }
	bool HasFailed() const { return state && state->failed; } // missing or superseded
	const std::string &SceneName() const { return state->name; }

	auto Await(Detail::RoutineState &waiting) const { return routine.Await(waiting); }

private:
	friend class Scenes;
	struct State
	{
		std::string name;
		float progress = 0.0f;
		bool done = false;
		bool failed = false;
	};
	std::shared_ptr<State> state;
	Routine routine;
};

// The active scene of one peer and the persistent objects that survive scene changes.
class Scenes
{
public:
	explicit Scenes(Application &app);
	~Scenes();

	// Loads a scene over several frames. The old objects are destroyed, except persistent ones; then every OnCreate of
	// the new scene runs in one frame, followed by every OnStart. A later load supersedes this one.
	SceneLoad Load(std::string name);
	// Loads synchronously. Falls back to Load when called while the old scene is being destroyed.
	bool LoadNow(const std::string &name);
	// Replaces the scene with an empty one.
	void Unload();

	const std::string &ActiveName() const { return activeName; }
	Event<const std::string &> onChanged; // passes the new scene's name, after OnCreate has run

	// Makes a root object and its descendants persistent across scene changes.
	void MakePersistent(SceneObject &object);

	// All root objects, persistent ones first.
	const std::vector<SceneObject *> &Roots() const { return roots; }

	// These skip inactive objects unless `includeInactive` is set.
	SceneObject *Find(std::string_view name, bool includeInactive = false) const;
	std::vector<SceneObject *> FindByTag(std::string_view tag) const; // "Untagged" matches an empty tag
	template <class T> std::vector<T *> All(bool includeInactive = false) const
	{
		std::vector<T *> result;
		for (const SceneObject *root : roots)
			root->VisitSubtree<T>(includeInactive, [&](T *found) { return result.push_back(found), false; });
		return result;
	}
	template <class T> T *First(bool includeInactive = false) const
	{
		T *result = nullptr;
		for (const SceneObject *root : roots)
			if (root->VisitSubtree<T>(includeInactive, [&](T *found) { return (result = found) != nullptr; }))
				break;
		return result;
	}

private:
	friend class SceneObject;
	friend class Application;
	friend class UpdateScheduler;

	Routine LoadRoutine(std::shared_ptr<SceneLoad::State> state);
	void Replace(std::vector<SceneObject *> objects, const std::string &name);
	void Clear();
	void DestroyAll();

	Application &app;
	std::string activeName;
	std::vector<SceneObject *> roots; // owned
	std::shared_ptr<SceneLoad::State> loading;
	bool isClearing = false; // the old scene is being destroyed, along with anything its callbacks create
};

}
