#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

// Makes objects and assets from their files. What they refer to is linked by Finish, when all of them exist.
class SceneBuilder final : public Loader
{
public:
	explicit SceneBuilder(Content &content) : content(content) {}

	// A whole file, without a place in a scene and without any step.
	SceneObject *Build(const ContentFiles::File &file);
	// One child of a scene file.
	SceneObject *BuildChild(const ContentFiles::File &file, const std::string &name, const Json &json,
							SceneObject &parent);
	void Fill(Asset &asset, const ContentFiles::File &file);
	void Finish();

	void Problem(const Json &at, const std::string &message) override;
	void Later(std::function<void()> work) override;
	Object *FindAsset(const Json &at, const ClassType &type) override;
	Object *FindTarget(const Json &at, const std::function<bool(Object &)> &matches, std::string_view wanted) override;
	Binding FindBinding(const Json &at) override;

private:
	// Where the reading is: what a reference is looked up from, and how far up it may look.
	struct Where
	{
		const ContentFiles::File *file = nullptr;
		SceneObject *object = nullptr;
		SceneObject *root = nullptr;
	};
	struct Work
	{
		std::function<void()> work;
		Where where;
		const void *member;
	};

	void BeginMember(const void *member) override;
	const Json &Keep(Json json); // until the builder goes

	SceneObject &MakeObject(std::string name, SceneObject *parent);
	SceneObject *MakeFrom(const ContentFiles::File &file, std::string name, SceneObject *parent);
	void Apply(SceneObject &object, const Json &json);
	bool ApplySetting(SceneObject &object, const std::string &key, const Json &value);
	void ApplyComponent(SceneObject &object, const std::string &key, const Json &value);
	void ApplyChildren(SceneObject &object, const Json &json);
	void ApplyChild(SceneObject &object, const std::string &name, const Json &json);
	SceneObject *FollowPath(SceneObject &object, std::string_view path, const Json &at);
	// The class behind the last colon of a path, which it takes off; `isKnown` is false after a wrong name.
	const ClassType *TakeClass(std::string &path, const Json &at, bool &isKnown);
	Component *FindComponent(SceneObject &object, const std::string &name, bool make, const Json &at);
	std::vector<SceneObject *> FindObjects(std::string_view path) const;
	void Unknown(const Json &at, const std::string &what, std::string_view name, std::vector<std::string> known);

	Content &content;
	Where where;
	std::vector<const ContentFiles::File *> inside; // files that are being read, to find templates that hold themselves
	std::vector<std::unique_ptr<Json>> made;        // values that stand in no file
	std::vector<Work> later;
	std::unordered_set<const void *> busyMembers; // that have work for later
	const void *member = nullptr;
	int problems = 0;
};

}
