#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/ILoadListener.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

// Deserialises objects and assets from content files. Finish resolves their references once all of them exist.
class SceneBuilder final : public Loader
{
public:
	explicit SceneBuilder(Content &content) : content(content) {}

	// Builds a whole file without attaching it to a scene or running lifecycle callbacks.
	SceneObject *Build(const ContentFiles::File &file);
	// Builds one root object of a scene file.
	SceneObject *BuildChild(const ContentFiles::File &file, const std::string &name, const Json &json,
							SceneObject &parent);
	void LoadAsset(Asset &asset, const ContentFiles::File &file);
	// Whether a template may have a member of this name: a setting, or a component or its field.
	static bool IsTemplateKey(std::string_view key);
	void Finish();

	void ReportProblem(const Json &at, const std::string &message) override;
	void Defer(std::function<void()> callback) override;
	Object *FindAsset(const Json &at, const ClassType &type) override;
	Object *FindTarget(const Json &at, const std::function<bool(Object &)> &matches,
					   std::string_view expected) override;
	Binding FindBinding(const Json &at) override;

private:
	// The current position: reference lookups start at `object` and stop at `root`.
	struct Context
	{
		const ContentFiles::File *file = nullptr;
		SceneObject *object = nullptr;
		SceneObject *root = nullptr;
	};
	struct DeferredWork
	{
		std::function<void()> callback;
		Context context;
		const void *member;
	};

	struct LoadNotice
	{
		ILoadListener *listener;
		const Json *json;
		Context context;
	};

	void NotifyWhenLoaded(Object &object, const Json &json);
	void BeginField(const void *member) override;
	const Json &Retain(Json json); // keeps the value alive as long as the builder

	SceneObject &MakeObject(std::string name, SceneObject *parent);
	SceneObject *MakeFrom(const ContentFiles::File &file, std::string name, SceneObject *parent);
	void Apply(SceneObject &object, const Json &json);
	bool ApplySetting(SceneObject &object, const std::string &key, const Json &value);
	void ApplyComponent(SceneObject &object, const std::string &key, const Json &value);
	void ApplyChildren(SceneObject &object, const Json &json);
	void ApplyChild(SceneObject &object, const std::string &name, const Json &json);
	SceneObject *FollowPath(SceneObject &object, std::string_view path, const Json &at);
	// Strips a ":Class" suffix from the path and returns the class. `isKnown` is false if the name is unknown.
	const ClassType *StripClassSuffix(std::string &path, const Json &at, bool &isKnown);
	Component *FindComponent(SceneObject &object, const std::string &name, bool make, const Json &at);
	void VisitObjects(std::string_view path, const std::function<bool(SceneObject &)> &isDone) const;
	void ReportUnknown(const Json &at, const std::string &what, std::string_view name, std::vector<std::string> known);

	Content &content;
	Context context;
	std::vector<const ContentFiles::File *> fileStack; // files being read, to detect recursive templates
	std::vector<std::unique_ptr<Json>> ownedValues;    // synthesised values that belong to no file
	std::vector<DeferredWork> deferred;
	std::vector<LoadNotice> loadNotices;
	std::unordered_set<const void *> fieldsWithDeferredWork;
	const void *member = nullptr;
	int problemCount = 0;
};

}
