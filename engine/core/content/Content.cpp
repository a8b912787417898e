/*
 * Turns a folder of JSON files into assets and template objects for one Application. ContentFiles
 * parses the files into a const set held by shared pointer; Content::Initialize takes such a set,
 * Index sorts its files into assets, templates and scenes, and LoadAssets creates the assets.
 * Templates are built on first request and cached by file. The lists and maps hold raw pointers
 * into the set, so `files` has to stay alive and unchanged while they are used. Errors are
 * collected as ContentProblem entries instead of being thrown, and Shutdown frees what was built.
 */
#include "engine/core/content/Content.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>

#include "engine/core/content/SceneBuilder.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace fs = std::filesystem;

// Adds nothing to the class info. AddAsset sets name and key, for a loaded asset from the path of
// its file.
void Asset::Describe(ClassInfo<Asset> &) {}

std::string ContentProblem::ToString() const
{
	std::string text = file;
	if (line > 0)
		text += ':' + std::to_string(line);
	if (!path.empty())
		text += ": " + path;
	return text + ": " + message;
}

// --- ContentFiles

std::string ContentFiles::DefaultFolder()
{
	if (const char *named = std::getenv("TALVARO_CONTENT"))
		return named;
	std::error_code error;
	// Walks up from the working directory first, then from the executable. Where /proc/self/exe
	// can't be read, the second start is an empty path and its loop ends at once.
	for (fs::path start : {fs::current_path(error), fs::read_symlink("/proc/self/exe", error).parent_path()})
		for (fs::path folder = start; !folder.empty(); folder = folder.parent_path())
		{
			if (fs::exists(folder / "content/scenes/Start.json", error))
				return folder / "content";
			// The parent of a root is the root itself, so the walk would never end without this
			// check.
			if (folder == folder.root_path())
				break;
		}
	return "content";
}

void ContentFiles::Add(std::string key, std::string_view text)
{
	auto json = Json::Parse(text);
	if (!json)
	{
		// A reason without a line prefix, such as "invalid JSON", doesn't match the scan and
		// leaves the line at 0. The file gets no entry in `files`.
		ContentProblem problem{.file = key + ".json", .message = json.Reason()};
		// Move the parser's "line 3: " prefix into the line field.
		if (std::sscanf(problem.message.c_str(), "line %d:", &problem.line) == 1)
			problem.message.erase(0, problem.message.find(':') + 2);
		problems.push_back(std::move(problem));
		return;
	}
	// "items/Potion" gets the name "Potion"; a key without a slash is its own name.
	const auto slash = key.rfind('/');
	std::string name = slash == key.npos ? key : key.substr(slash + 1);
	// Assignment replaces an entry with the same key, which is how Make overlays files on its
	// base.
	files[key] = {key, std::move(name), std::move(*json)};
}

std::shared_ptr<const ContentFiles> ContentFiles::Open(const std::string &folder, bool reload)
{
	static std::mutex mutex;
	static std::map<fs::path, std::shared_ptr<const ContentFiles>> cache;
	// Held while the files are read, so a second thread asking for the same folder waits and then
	// gets the finished set.
	const std::lock_guard lock(mutex);
	// Normalized so that "content" and "./content" share one entry. The reference is null for a
	// new folder and is filled at the end. After a reload, holders of the previous set keep it
	// through their own pointers.
	auto &known = cache[fs::absolute(folder).lexically_normal()];
	if (known && !reload)
		return known;

	auto created = std::make_shared<ContentFiles>();
	created->folder = folder;
	std::error_code error;
	std::vector<fs::path> paths;
	for (fs::recursive_directory_iterator it(folder, fs::directory_options::follow_directory_symlink, error), end;
		 !error && it != end; it.increment(error))
		if (it->path().extension() == ".json" && it->is_regular_file(error))
			paths.push_back(it->path());
	if (error)
		created->problems.push_back({.file = folder, .message = "the folder can't be read: " + error.message()});
	// Directory order is unspecified; sorting makes parse errors appear in the same order on every
	// run.
	std::sort(paths.begin(), paths.end());
	for (const fs::path &path : paths)
	{
		std::ifstream file(path, std::ios::binary);
		const std::string text((std::istreambuf_iterator<char>(file)), std::istreambuf_iterator<char>());
		// "content/scenes/Start.json" in the folder "content" becomes "scenes/Start". The generic
		// form has forward slashes on every platform, which Index needs for its "scenes/" test.
		created->Add(path.lexically_relative(folder).replace_extension().generic_string(), text);
	}
	return known = created;
}

std::shared_ptr<const ContentFiles> ContentFiles::Make(const std::vector<std::pair<std::string, std::string>> &texts,
													   std::shared_ptr<const ContentFiles> base)
{
	// Works on a copy, since the base may be the cached set that others share.
	auto created = base ? std::make_shared<ContentFiles>(*base) : std::make_shared<ContentFiles>();
	for (const auto &[path, text] : texts)
		created->Add(fs::path(path).replace_extension().generic_string(), text);
	return created;
}

// --- Content

Content::Content(Application &value) : app(value) {}
// Doesn't delete the templates, which are raw pointers; Shutdown does that and has to run first.
Content::~Content() = default;

void Content::AddProblem(ContentProblem problem)
{
	const std::string text = problem.ToString();
	for (const ContentProblem &known : problems) // a nested template is parsed once per use
		if (known.ToString() == text)
			return;
	LogError("[Content] {}", text);
	problems.push_back(std::move(problem));
}

std::uint32_t Content::TemplateId(std::string_view name)
{
	// The cast to unsigned char keeps ids equal on platforms where char is signed and where it
	// isn't. Overflow wraps modulo 2^32, as the hash expects.
	std::uint32_t hash = 2166136261u;
	for (const char c : name)
		hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
	return hash ? hash : 1; // FNV-1a; 0 is reserved for "no template"
}

void Content::Initialize(std::shared_ptr<const ContentFiles> value)
{
	// Set first, because Index stores pointers into this set. Parse errors are copied into
	// `problems` next, where they also stop LoadAssets before it loads any fields.
	files = std::move(value);
	for (const ContentProblem &problem : files->Problems())
		AddProblem(problem);
	Index();
	LoadAssets();
}

void Content::Index()
{
	// The map iterates by key, so the three lists come out sorted by key, and FindFile's binary
	// search depends on that.
	for (const auto &[key, file] : files->Files())
	{
		if (file.json.Find("format"))
			continue;
		// Tested before the folder, so a file with a "class" under scenes/ is an asset, not a
		// scene.
		if (file.json.Find("class"))
			assetFiles.push_back(&file);
		else if (key.starts_with("scenes/"))
			sceneFiles.push_back(&file);
		else if (const auto &members = file.json.Members();
				 !file.json.IsObject() || file.json.Find("Class") ||
				 (!members.empty() && std::ranges::none_of(members, SceneBuilder::IsTemplateKey, &Json::Member::first)))
			AddProblem({.file = key + ".json",
						.line = file.json.Line(),
						.message = "no \"class\": an asset names its class, a template has components or children"});
		else
		{
			templateFiles.push_back(&file);
			// On a clash the first file by key keeps the id. The later one stays in templateFiles
			// and can still be found by its key.
			const auto [known, isNew] = templateIds.emplace(TemplateId(file.name), &file);
			if (!isNew) // a hash collision, or the same name in another folder
				AddProblem(
					{.file = key + ".json",
					 .message = "the template has the same id as " + known->second->key + ": rename one of them"});
		}
	}
}

Asset &Content::AddAsset(const ClassType &type, std::string name, std::string key)
{
	// The cast is unchecked: `type` must be a concrete class derived from Asset. The next line
	// takes ownership of the new object.
	auto &asset = static_cast<Asset &>(*type.Make());
	assets.emplace_back(&asset);
	asset.name = std::move(name);
	asset.key = std::move(key);
	// "items/Potion" is entered as "Potion" and as "items/Potion". When both are equal, one entry
	// is enough.
	assetsByName.emplace(asset.name, &asset);
	if (asset.key != asset.name)
		assetsByName.emplace(asset.key, &asset);
	return asset;
}

Asset &Content::CreateAsset(const ClassType &type, std::string name)
{
	return AddAsset(type, name, name);
}

// Two passes, because assets reference each other freely: create all of them, then load their fields.
void Content::LoadAssets()
{
	std::vector<std::pair<Asset *, const ContentFiles::File *>> created;
	SceneBuilder builder(*this);
	for (const ContentFiles::File *file : assetFiles)
	{
		// Index lists only files that have a "class" member, so this is never null.
		const Json &className = *file->json.Find("class");
		const ClassType *type = ClassType::Find(className.AsString());
		if (type && type->Is(TypeOf<Asset>()) && !type->IsAbstract())
		{
			created.emplace_back(&AddAsset(*type, file->name, file->key), file);
			continue;
		}
		std::vector<std::string> names;
		for (const ClassType *known : ClassType::All())
			if (known->Is(TypeOf<Asset>()) && !known->IsAbstract())
				names.push_back(known->Name());
		// The views point into `names`, so they are made only after it has stopped growing.
		const std::vector<std::string_view> views(names.begin(), names.end());
		const auto closest = ClosestMatch(className.AsString(), views);
		AddProblem({.file = file->key + ".json",
					.line = className.Line(),
					.path = "class",
					.message = "no asset class \"" + className.AsString() + '"' +
							   (closest.empty() ? "" : "; did you mean \"" + std::string(closest) + "\"?")});
	}
	// Every reference to what is missing would be an error too.
	if (!problems.empty())
		return;
	// Reached only with no problems at all, including those from parsing and indexing. Otherwise
	// the assets created above stay registered, with their fields not loaded.
	for (const auto &[asset, file] : created)
		builder.LoadAsset(*asset, *file);
	builder.Finish();
}

Asset *Content::FindAsset(std::string_view nameOrKey, const ClassType &type) const
{
	const auto [first, last] = assetsByName.equal_range(std::string(nameOrKey));
	// Assets in different folders may share a name, and the multimap gives them no useful order.
	// The smallest key wins: of "items/Potion" and "old/Potion", "Potion" finds the first.
	Asset *found = nullptr;
	for (auto it = first; it != last; ++it)
		if (it->second->Type().Is(type) && (!found || it->second->Key() < found->Key()))
			found = it->second;
	return found;
}

namespace
{

const ContentFiles::File *FindFile(const std::vector<const ContentFiles::File *> &files, std::string_view nameOrKey)
{
	// Needs `files` sorted by key. An exact key wins; otherwise the first file with that name in
	// key order is taken.
	const auto found = std::lower_bound(files.begin(), files.end(), nameOrKey,
										[](const auto *file, std::string_view key) { return file->key < key; });
	if (found != files.end() && (*found)->key == nameOrKey)
		return *found;
	for (const ContentFiles::File *file : files)
		if (file->name == nameOrKey)
			return file;
	return nullptr;
}

}

const ContentFiles::File *Content::FindTemplateFile(std::string_view nameOrKey) const
{
	// The hash alone proves nothing, so the name is compared too. Keys with a folder, and names
	// that lost their id to another file, go through FindFile.
	const auto byId = templateIds.find(TemplateId(nameOrKey));
	if (byId != templateIds.end() && byId->second->name == nameOrKey)
		return byId->second;
	return FindFile(templateFiles, nameOrKey);
}

const ContentFiles::File *Content::FindSceneFile(std::string_view nameOrKey) const
{
	return FindFile(sceneFiles, nameOrKey);
}

SceneObject *Content::BuildTemplate(const ContentFiles::File &file)
{
	// The cache owns the object until Shutdown. A reference that leads back to a template still
	// being finished also ends here instead of building it again.
	if (const auto known = templates.find(&file); known != templates.end())
		return known->second;
	SceneBuilder builder(*this);
	SceneObject *object = builder.Build(file);
	object->MarkAsTemplate(object->templateId);
	templates.emplace(&file, object); // before resolving references, which may be cyclic
	builder.Finish();
	return object;
}

SceneObject *Content::Template(std::string_view nameOrKey)
{
	if (const ContentFiles::File *file = FindTemplateFile(nameOrKey))
		return BuildTemplate(*file);
	LogWarning("[Content] Template \"{}\" not found", nameOrKey);
	return nullptr;
}

SceneObject *Content::TemplateById(std::uint32_t templateId)
{
	// An unknown id gives null, and so does 0, which TemplateId never returns.
	const auto found = templateIds.find(templateId);
	return found == templateIds.end() ? nullptr : BuildTemplate(*found->second);
}

std::vector<SceneObject *> Content::TemplatesNaming(bool (*matches)(Object &))
{
	// Decides from the JSON alone, so templates without a match aren't built for this. Each class
	// name is tested once, on a temporary instance, and the result is kept.
	std::unordered_map<std::string_view, bool> classResults;
	std::unordered_map<const ContentFiles::File *, bool> fileResults;
	const auto isMatchingKey = [&](std::string_view key) // "Class", "Class 2" or "Child/Class"
	{
		// Without a slash, rfind returns npos, and adding 1 wraps to 0, so nothing is removed.
		// "Queen/BoxCollider 2" is reduced to "BoxCollider".
		key.remove_prefix(key.rfind('/') + 1);
		const auto [known, isNew] = classResults.emplace(key.substr(0, key.find(' ')), false);
		if (const ClassType *type = isNew ? ClassType::Find(known->first) : nullptr; type && !type->IsAbstract())
			known->second = matches(*std::unique_ptr<Object>(type->Make()));
		return known->second;
	};
	// `json` is an object or the name of a template.
	const std::function<bool(const Json &)> hasMatch = [&](const Json &json)
	{
		if (const ContentFiles::File *file = json.IsString() ? FindTemplateFile(json.AsString()) : nullptr)
		{
			if (fileResults.emplace(file, false).second) // first, since a template may contain itself
				fileResults[file] = hasMatch(file->json);
			return fileResults[file];
		}
		// Children may be an array or an object. The accessor for the other kind returns an empty
		// list, so both can be searched without checking the kind.
		const auto childHasMatch = [&](const auto &child) { return hasMatch(child.second); };
		for (const auto &[key, value] : json.Members())
			if (key == "children" ? std::ranges::any_of(value.Items(), hasMatch) ||
										std::ranges::any_of(value.Members(), childHasMatch)
				: key == "from" ? hasMatch(value)
								: isMatchingKey(key))
				return true;
		return false;
	};

	std::vector<SceneObject *> found;
	for (const ContentFiles::File *file : templateFiles)
		if (hasMatch(file->json))
			found.push_back(BuildTemplate(*file));
	return found;
}

void Content::LoadAll()
{
	for (const ContentFiles::File *file : templateFiles)
		BuildTemplate(*file);
	for (const ContentFiles::File *file : sceneFiles)
	{
		SceneBuilder builder(*this);
		// Built only to bring out its problems. The scene stays alive through Finish and is
		// deleted at the end of each round, while templates stay cached.
		const std::unique_ptr<SceneObject> scene(builder.Build(*file));
		if (!scene->Components().empty())
			AddProblem({.file = file->key + ".json", .message = "a scene has no components of its own, only children"});
		builder.Finish();
	}
}

void Content::Shutdown()
{
	// Templates go first, while the assets their components may refer to still exist. The name
	// index is cleared before the assets it points to.
	for (const auto &[file, object] : templates)
		delete object;
	templates.clear();
	assetsByName.clear();
	assets.clear();
}

}
