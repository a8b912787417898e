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

// What the game is made of stands in JSON files below content/. A file's key is its path there without ".json", its
// name is the last part of that.
//
// An asset names its class; members that keep their defaults are left out:
//   {"class": "PotionItem", "title": "Red potion", "buff": {"recoveryHp": 30}}
//
// A template is an object with components (capital letter), children and its own settings (small letter). "from" starts
// with another template, whose components can then be changed as a whole or by single members:
//   {
//       "BoxCollider": {"size": [1, 1.2, 1]},
//       "BeehiveEntity": {"maxCombs": 5, "drip": "Honey", "onEmptied": "Bees.Play"},
//       "children": {
//           "Honey": {"position": [0, 0.4, 0.5], "ParticleSource": {"effect": "DrippingHoney"}},
//           "Bees": {"from": "BeeSwarm", "ParticleSource.rate": 12, "Queen/ParticleSource.rate": 1}
//       }
//   }
// Settings: name, tag, layer, active, position, rotation (degrees), scale (a number or three), enabled (per component).
// A second component of a class is written "BoxCollider 2". A child that is only a template is a text: "Bees":
// "BeeSwarm". A class may have a main member: "Text": "Hello" then stands for "Text": {"text": "Hello"}. Children may
// also be a list, for children with the same name.
//
// References are texts: an object or component by the name of its object, looked for below the own object first, then
// below its parents, then among the templates ("Bees", "Bees/Queen", with a class "Bees:ParticleSource"). The component
// is the first that fits on that object or below it; "this" is the own object. Assets go by name, or by key when the
// name is taken twice. null is none. Event bindings name an operation of the own object or the nearest parent that has
// it
// ("Close"), or of another object ("Bees.Play"), with at most one constant ("Tabs.Select(2)"); several stand in a list.
//
// A component of a template or child that "from" brings can be changed: "BoxCollider": {"size": [2, 2, 2]} changes what
// it names and keeps the rest; "children" with the name of one that is there change that child.
//
// A scene is a file below content/scenes/: an object whose children are the scene's root objects. A file with a member
// "format" is data of another kind, which the loader leaves alone.
namespace Talvaro
{

class Application;
class SceneObject;

// A shared, named piece of data. Within a peer there is one object for each asset file; it is compared by its address,
// may be changed in memory and is never written back. It lives as long as its peer.
class Asset : public Object
{
public:
	static void Describe(ClassInfo<Asset> &c);

	const std::string &Name() const { return name; }
	void SetName(std::string value) { name = std::move(value); }
	const std::string &Key() const { return key; }
	std::string DisplayName() const override { return name; }

	// Brings data written for older versions to today's form; true when it changed something. Called by whoever
	// registers the asset, and by the content check.
	virtual bool Validate() { return false; }

private:
	friend class Content;
	std::string name;
	std::string key;
};

// A mistake in a content file.
struct ContentProblem
{
	std::string file; // below the content folder
	int line = 0;
	std::string path; // inside the file
	std::string message;
	std::string ToText() const; // "items/Potion.json:3: buff.recoverHp: no such member; did you mean recoveryHp?"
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

	// The files below a folder; read once per process, again only when asked to.
	static std::shared_ptr<const ContentFiles> Open(const std::string &folder, bool again = false);
	// For tests: keys and texts. `base` files stay reachable below them.
	static std::shared_ptr<const ContentFiles> Make(const std::vector<std::pair<std::string, std::string>> &files,
													std::shared_ptr<const ContentFiles> base = nullptr);
	// content/ beside or above the working folder or the program, or what TALVARO_CONTENT names.
	static std::string DefaultFolder();

	const std::map<std::string, File> &Files() const { return files; }       // in the order of their keys
	const std::vector<ContentProblem> &Problems() const { return problems; } // files that can't be read
	const std::string &Folder() const { return folder; }           // for pictures, sounds and the like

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

	// By name or key; none when there is no such asset of this class.
	template <class T> T *Find(std::string_view nameOrKey) const
	{
		Object *found = FindAsset(nameOrKey, TypeOf<T>());
		return found ? found->Type().template Cast<T>(found) : nullptr;
	}
	// Subclasses included, in the order of their keys. For exactly one class compare Type().
	template <class T> std::vector<T *> All() const
	{
		std::vector<T *> result;
		for (const auto &asset : assets)
			if (T *match = asset->Type().template Cast<T>(asset.get()))
				result.push_back(match);
		return result;
	}
	// An asset made by code, found like the others afterwards.
	template <class T> T &Create(std::string name)
	{
		return static_cast<T &>(CreateAsset(TypeOf<T>(), std::move(name)));
	}

	// A template by name or key, made when it is first asked for; none, with a log line, when there is none.
	SceneObject *Template(std::string_view nameOrKey);
	template <class T> T *Template(std::string_view nameOrKey);
	SceneObject *TemplateById(std::uint32_t templateId);
	// All templates that have a component of this class, in the order of their keys.
	template <class T> std::vector<T *> TemplatesWith();
	static std::uint32_t TemplateId(std::string_view name);

	const ContentFiles &Files() const { return *files; }
	// Everything that was wrong with what has been loaded so far. Each is logged once.
	const std::vector<ContentProblem> &Problems() const { return problems; }
	void AddProblem(ContentProblem problem);
	// Loads every asset, template and scene; for the content check.
	void LoadAll();

private:
	friend class SceneBuilder;
	friend class Scenes;
	friend class Application;

	void Begin(std::shared_ptr<const ContentFiles> value);
	void End();
	void Index();
	void LoadAssets();
	Asset *FindAsset(std::string_view nameOrKey, const ClassType &type) const;
	Asset &CreateAsset(const ClassType &type, std::string name);
	Asset &AddAsset(const ClassType &type, std::string name, std::string key);
	std::vector<SceneObject *> AllTemplates();
	SceneObject *BuildTemplate(const ContentFiles::File &file);
	const ContentFiles::File *FindTemplateFile(std::string_view nameOrKey) const;
	const ContentFiles::File *FindSceneFile(std::string_view nameOrKey) const;

	Application &app;
	std::shared_ptr<const ContentFiles> files;
	std::vector<std::unique_ptr<Asset>> assets;                 // in the order of their keys, then those made by code
	std::unordered_multimap<std::string, Asset *> assetsByName; // by name and by key
	std::vector<const ContentFiles::File *> assetFiles, templateFiles, sceneFiles;
	std::unordered_map<const ContentFiles::File *, SceneObject *> templates; // those made so far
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
	for (SceneObject *object : AllTemplates())
		if (T *found = object->GetInChildren<T>(true))
			result.push_back(found);
	return result;
}

}
