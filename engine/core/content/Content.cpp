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

void Asset::Describe(ClassInfo<Asset> &) {}

std::string ContentProblem::ToText() const
{
	std::string text = file;
	if (line > 0)
		text += ':' + std::to_string(line);
	if (!path.empty())
		text += ": " + path;
	return text + ": " + message;
}

// --- files

std::string ContentFiles::DefaultFolder()
{
	if (const char *named = std::getenv("TALVARO_CONTENT"))
		return named;
	std::error_code error;
	for (fs::path start : {fs::current_path(error), fs::read_symlink("/proc/self/exe", error).parent_path()})
		for (fs::path folder = start; !folder.empty(); folder = folder.parent_path())
		{
			if (fs::is_directory(folder / "content", error))
				return folder / "content";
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
		ContentProblem problem{.file = key + ".json", .message = json.Reason()};
		// "line 3: ..." goes to its place.
		if (std::sscanf(problem.message.c_str(), "line %d:", &problem.line) == 1)
			problem.message.erase(0, problem.message.find(':') + 2);
		problems.push_back(std::move(problem));
		return;
	}
	const auto slash = key.rfind('/');
	std::string name = slash == key.npos ? key : key.substr(slash + 1);
	files[key] = {key, std::move(name), std::move(*json)};
}

std::shared_ptr<const ContentFiles> ContentFiles::Open(const std::string &folder, bool again)
{
	static std::mutex mutex;
	static std::map<fs::path, std::shared_ptr<const ContentFiles>> opened;
	const std::lock_guard lock(mutex);
	auto &known = opened[fs::absolute(folder).lexically_normal()];
	if (known && !again)
		return known;

	auto made = std::make_shared<ContentFiles>();
	made->folder = folder;
	std::error_code error;
	std::vector<fs::path> paths;
	for (fs::recursive_directory_iterator it(folder, fs::directory_options::follow_directory_symlink, error), end;
		 !error && it != end; it.increment(error))
		if (it->path().extension() == ".json" && it->is_regular_file(error))
			paths.push_back(it->path());
	if (error)
		LogError("[Content] Can't read the folder {}: {}", folder, error.message());
	std::sort(paths.begin(), paths.end());
	for (const fs::path &path : paths)
	{
		std::ifstream file(path, std::ios::binary);
		const std::string text((std::istreambuf_iterator<char>(file)), std::istreambuf_iterator<char>());
		made->Add(path.lexically_relative(folder).replace_extension().generic_string(), text);
	}
	return known = made;
}

std::shared_ptr<const ContentFiles> ContentFiles::Make(const std::vector<std::pair<std::string, std::string>> &texts,
													   std::shared_ptr<const ContentFiles> base)
{
	auto made = base ? std::make_shared<ContentFiles>(*base) : std::make_shared<ContentFiles>();
	for (const auto &[path, text] : texts)
		made->Add(fs::path(path).replace_extension().generic_string(), text);
	return made;
}

// --- a peer's assets and templates

Content::Content(Application &value) : app(value) {}
Content::~Content() = default;

void Content::AddProblem(ContentProblem problem)
{
	const std::string text = problem.ToText();
	for (const ContentProblem &known : problems) // a template that stands in many places is read for each of them
		if (known.ToText() == text)
			return;
	LogError("[Content] {}", text);
	problems.push_back(std::move(problem));
}

std::uint32_t Content::TemplateId(std::string_view name)
{
	std::uint32_t hash = 2166136261u;
	for (const char c : name)
		hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
	return hash ? hash : 1; // 0 is no template
}

void Content::Begin(std::shared_ptr<const ContentFiles> value)
{
	files = std::move(value);
	for (const ContentProblem &problem : files->Problems())
		AddProblem(problem);
	Index();
	LoadAssets();
}

void Content::Index()
{
	for (const auto &[key, file] : files->Files())
	{
		if (file.json.Find("format"))
			continue;
		if (file.json.Find("class"))
			assetFiles.push_back(&file);
		else if (key.starts_with("scenes/"))
			sceneFiles.push_back(&file);
		else
		{
			templateFiles.push_back(&file);
			const auto [known, isNew] = templateIds.emplace(TemplateId(file.name), &file);
			if (!isNew) // perhaps of the same name in another folder
				AddProblem(
					{.file = key + ".json",
					 .message = "the template has the same id as " + known->second->key + ": give one another name"});
		}
	}
}

Asset &Content::AddAsset(const ClassType &type, std::string name, std::string key)
{
	auto &asset = static_cast<Asset &>(*type.Make());
	assets.emplace_back(&asset);
	asset.name = std::move(name);
	asset.key = std::move(key);
	assetsByName.emplace(asset.name, &asset);
	if (asset.key != asset.name)
		assetsByName.emplace(asset.key, &asset);
	return asset;
}

Asset &Content::CreateAsset(const ClassType &type, std::string name)
{
	return AddAsset(type, name, name);
}

// All assets first, then their members, since they refer to each other freely.
void Content::LoadAssets()
{
	std::vector<std::pair<Asset *, const ContentFiles::File *>> made;
	SceneBuilder builder(*this);
	for (const ContentFiles::File *file : assetFiles)
	{
		const Json &className = *file->json.Find("class");
		const ClassType *type = ClassType::Find(className.Text());
		if (type && type->Is(TypeOf<Asset>()) && !type->IsAbstract())
		{
			made.emplace_back(&AddAsset(*type, file->name, file->key), file);
			continue;
		}
		std::vector<std::string> names;
		for (const ClassType *known : ClassType::All())
			if (known->Is(TypeOf<Asset>()) && !known->IsAbstract())
				names.push_back(known->Name());
		const std::vector<std::string_view> views(names.begin(), names.end());
		const auto nearest = Nearest(className.Text(), views);
		AddProblem({.file = file->key + ".json",
					.line = className.Line(),
					.path = "class",
					.message = "no asset class \"" + className.Text() + '"' +
							   (nearest.empty() ? "" : "; did you mean \"" + std::string(nearest) + "\"?")});
	}
	for (const auto &[asset, file] : made)
		builder.Fill(*asset, *file);
	builder.Finish();
}

Asset *Content::FindAsset(std::string_view nameOrKey, const ClassType &type) const
{
	const auto [first, last] = assetsByName.equal_range(std::string(nameOrKey));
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
	const auto place = std::lower_bound(files.begin(), files.end(), nameOrKey,
										[](const auto *file, std::string_view key) { return file->key < key; });
	if (place != files.end() && (*place)->key == nameOrKey)
		return *place;
	for (const ContentFiles::File *file : files)
		if (file->name == nameOrKey)
			return file;
	return nullptr;
}

}

const ContentFiles::File *Content::FindTemplateFile(std::string_view nameOrKey) const
{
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
	if (const auto known = templates.find(&file); known != templates.end())
		return known->second;
	SceneBuilder builder(*this);
	SceneObject *object = builder.Build(file);
	object->MarkAsTemplate(object->templateId);
	templates.emplace(&file, object); // before the links, which may lead back here
	builder.Finish();
	return object;
}

SceneObject *Content::Template(std::string_view nameOrKey)
{
	if (const ContentFiles::File *file = FindTemplateFile(nameOrKey))
		return BuildTemplate(*file);
	LogWarning("[Content] There is no template \"{}\"", nameOrKey);
	return nullptr;
}

SceneObject *Content::TemplateById(std::uint32_t templateId)
{
	const auto found = templateIds.find(templateId);
	return found == templateIds.end() ? nullptr : BuildTemplate(*found->second);
}

std::vector<SceneObject *> Content::AllTemplates()
{
	std::vector<SceneObject *> all;
	for (const ContentFiles::File *file : templateFiles)
		all.push_back(BuildTemplate(*file));
	return all;
}

void Content::LoadAll()
{
	AllTemplates();
	for (const ContentFiles::File *file : sceneFiles)
	{
		SceneBuilder builder(*this);
		const std::unique_ptr<SceneObject> scene(builder.Build(*file));
		if (!scene->Components().empty())
			AddProblem({.file = file->key + ".json", .message = "a scene has no components of its own, only children"});
		builder.Finish();
	}
}

void Content::End()
{
	for (const auto &[file, object] : templates)
		delete object;
	templates.clear();
	assetsByName.clear();
	assets.clear();
}

}
