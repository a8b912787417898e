#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/core/content/Json.h"
#include "engine/core/object/ClassType.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"

// Game content is stored as JSON files under content/. A file's key is its relative path without ".json"; its name is
// the last path segment.
//
// An asset names its class. Omitted fields keep their defaults:
//   {"class": "PotionItem", "title": "Red potion", "buff": {"recoveryHp": 30}}
//
// A template (prefab) is an object with components (upper-case keys), settings (lower-case keys) and children. "from"
// inherits from another template, whose components can be overridden as a whole or field by field:
//   {
//       "BoxCollider": {"size": [1, 1.2, 1]},
//       "BeehiveEntity": {"maxCombs": 5, "drip": "Honey", "onEmptied": "Bees.Play"},
//       "children": {
//           "Honey": {"position": [0, 0.4, 0.5], "ParticleSource": {"effect": "DrippingHoney"}},
//           "Bees": {"from": "BeeSwarm", "ParticleSource.rate": 12, "Queen/ParticleSource.rate": 1}
//       }
//   }
// Settings: name, tag, layer, active, position, rotation (degrees), scale (one number or three), enabled (per
// component). A second component of the same class is written "BoxCollider 2". A child that only instantiates a
// template can be a string: "Bees": "BeeSwarm". If a class has a main field, "Text": "Hello" is short for "Text":
// {"text": "Hello"}. "children" may also be an array, which allows duplicate names.
//
// References are strings that name an object ("Bees", "Bees/Queen", or with a class "Bees:ParticleSource"). The lookup
// searches the referring object's subtree, then its ancestors' subtrees, then the templates, and takes the first
// matching component on or under the object. "this" is the referring object and null is no reference. Assets are
// referenced by name, or by key if the name is ambiguous. An event binding names a method on the same object or the
// nearest ancestor that has it ("Close"), or on another object ("Bees.Play"), with at most one constant argument
// ("Tabs.Select(2)"). Several bindings go in an array.
//
// Overrides are merged: "BoxCollider": {"size": [2, 2, 2]} changes that field of an inherited component and keeps the
// others. An entry in "children" with the name of an inherited child overrides that child.
//
// A scene is a file under content/scenes/ whose children are the root objects. The loader skips files with a "format"
// member, which hold other data.
namespace Talvaro
{

class Application;
class SceneObject;

// Shared, named data. Each peer has one instance per asset file, which lives as long as the peer and is compared by
// address. Changes in memory are never written back.
class Asset : public Object
{
public:
	static void Describe(ClassInfo<Asset> &c);

	const std::string &Name() const { return name; }
	void SetName(std::string value) { name = std::move(value); }
	const std::string &Key() const { return key; }
	std::string DisplayName() const override { return name; }

	// Migrates data from older versions and returns whether it changed anything. Called when the asset is registered
	// and by the content check.
	virtual bool Validate() { return false; }

private:
	friend class Content;
	std::string name;
	std::string key;
};

// An error in a content file.
struct ContentProblem
{
	std::string file; // relative to the content folder
	int line = 0;
	std::string path; // JSON path within the file
	std::string message;
	std::string ToString() const; // "items/Potion.json:3: buff.recoverHp: Buff has no field ..."
};

// Parsed files, shared by all peers of the process.
class ContentFiles
{
public:
	struct File
	{
		std::string key;
		std::string name;
		Json json;
	};

	// Parses all files under a folder. The result is cached per process unless `reload` is set.
	static std::shared_ptr<const ContentFiles> Open(const std::string &folder, bool reload = false);
	// For tests: in-memory files as path and text, overlaid on `base`.
	static std::shared_ptr<const ContentFiles> Make(const std::vector<std::pair<std::string, std::string>> &files,
													std::shared_ptr<const ContentFiles> base = nullptr);
	// $TALVARO_CONTENT, or the nearest content/ at or above the working directory or the executable.
	static std::string DefaultFolder();

	const std::map<std::string, File> &Files() const { return files; }       // sorted by key
	const std::vector<ContentProblem> &Problems() const { return problems; } // parse errors
	const std::string &Folder() const { return folder; } // for images, sounds and other binary files

private:
	void Add(std::string key, std::string_view text);

	std::string folder;
	std::map<std::string, File> files;
	std::vector<ContentProblem> problems;
};

// The assets and templates of one peer.
class Content
{
public:
	explicit Content(Application &app);
	~Content();

	// Looks up by name or key. Null if there is no such asset of this class.
	template <class T> T *Find(std::string_view nameOrKey) const
	{
		Object *found = FindAsset(nameOrKey, TypeOf<T>());
		return found ? found->Type().template Cast<T>(found) : nullptr;
	}
	// Includes subclasses; sorted by key. Compare Type() for an exact match.
	template <class T> std::vector<T *> All() const
	{
		std::vector<T *> result;
		for (const auto &asset : assets)
			if (T *match = asset->Type().template Cast<T>(asset.get()))
				result.push_back(match);
		return result;
	}
	// Creates an asset at run time. It can be looked up like any other.
	template <class T> T &Create(std::string name)
	{
		return static_cast<T &>(CreateAsset(TypeOf<T>(), std::move(name)));
	}

	// Looks up by name or key and builds the template on first use. Logs a warning and returns null if it is missing.
	SceneObject *Template(std::string_view nameOrKey);
	template <class T> T *Template(std::string_view nameOrKey);
	SceneObject *TemplateById(std::uint32_t templateId);
	// The component of this class in every template that has one, sorted by key.
	template <class T> std::vector<T *> TemplatesWith();
	static std::uint32_t TemplateId(std::string_view name);

	const ContentFiles &Files() const { return *files; }
	// All errors found in the content loaded so far. Each is logged once.
	const std::vector<ContentProblem> &Problems() const { return problems; }
	void AddProblem(ContentProblem problem);
	// Loads every asset, template and scene; for the content check.
	void LoadAll();

private:
	friend class SceneBuilder;
	friend class Scenes;
	friend class Application;

	void Initialize(std::shared_ptr<const ContentFiles> value);
	void Shutdown();
	void Index();
	void LoadAssets();
	Asset *FindAsset(std::string_view nameOrKey, const ClassType &type) const;
	Asset &CreateAsset(const ClassType &type, std::string name);
	Asset &AddAsset(const ClassType &type, std::string name, std::string key);
	// Builds only the templates that name a component class whose instances pass the test.
	std::vector<SceneObject *> TemplatesNaming(bool (*matches)(Object &));
	SceneObject *BuildTemplate(const ContentFiles::File &file);
	const ContentFiles::File *FindTemplateFile(std::string_view nameOrKey) const;
	const ContentFiles::File *FindSceneFile(std::string_view nameOrKey) const;

	Application &app;
	std::shared_ptr<const ContentFiles> files;
	std::vector<std::unique_ptr<Asset>> assets;                 // sorted by key, then those created at run time
	std::unordered_multimap<std::string, Asset *> assetsByName; // by name and by key
	std::vector<const ContentFiles::File *> assetFiles, templateFiles, sceneFiles;
	std::unordered_map<const ContentFiles::File *, SceneObject *> templates; // built lazily
	std::unordered_map<std::uint32_t, const ContentFiles::File *> templateIds;
	std::vector<ContentProblem> problems;
};

template <class T> T *Content::Template(std::string_view nameOrKey)
{
	SceneObject *object = Template(nameOrKey);
	return object ? object->GetInChildren<T>(true) : nullptr;
}

template <class T> std::vector<T *> Content::TemplatesWith()
{
	std::vector<T *> result;
	for (SceneObject *object : TemplatesNaming([](Object &probe) { return probe.Type().Cast<T>(&probe) != nullptr; }))
		if (T *found = object->GetInChildren<T>(true))
			result.push_back(found);
	return result;
}

}
