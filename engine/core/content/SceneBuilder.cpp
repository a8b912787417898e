#include "engine/core/content/SceneBuilder.h"

#include <algorithm>
#include <cctype>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

bool IsCapital(char c)
{
	return c >= 'A' && c <= 'Z';
}

constexpr std::string_view settings[] = {"name",     "tag",   "layer", "active",  "position",
										 "rotation", "scale", "from",  "children"};

void NamesBelow(const SceneObject &object, std::vector<std::string> &names)
{
	names.push_back(object.Name());
	for (const SceneObject *child : object.Children())
		NamesBelow(*child, names);
}

}

void SceneBuilder::Problem(const Json &at, const std::string &message)
{
	++problems;
	content.AddProblem({.file = where.file ? where.file->key + ".json" : std::string(),
						.line = at.Line(),
						.path = where.file ? where.file->json.PathOf(at) : std::string(),
						.message = message});
}

void SceneBuilder::Unknown(const Json &at, const std::string &what, std::string_view name,
						   std::vector<std::string> known)
{
	const std::vector<std::string_view> views(known.begin(), known.end());
	const auto nearest = Nearest(name, views);
	Problem(at, "no " + what + " \"" + std::string(name) + '"' +
					(nearest.empty() ? "" : "; did you mean \"" + std::string(nearest) + "\"?"));
}

// --- work for later

void SceneBuilder::BeginMember(const void *value)
{
	member = value;
	if (!busyMembers.empty() && busyMembers.erase(value))
		std::erase_if(later, [value](const Work &work) { return work.member == value; });
}

void SceneBuilder::Later(std::function<void()> work)
{
	later.push_back({std::move(work), where, member});
	busyMembers.insert(member);
}

void SceneBuilder::Finish()
{
	for (std::size_t i = 0; i < later.size(); ++i) // work may add more
	{
		const Work item = std::move(later[i]);
		where = item.where;
		member = item.member;
		item.work();
	}
	later.clear();
	busyMembers.clear();
}

const Json &SceneBuilder::Keep(Json json)
{
	return *made.emplace_back(std::make_unique<Json>(std::move(json)));
}

// --- objects

SceneObject &SceneBuilder::MakeObject(std::string name, SceneObject *parent)
{
	auto *object = new SceneObject(content.app, std::move(name));
	object->parent = parent;
	object->placeDirty = true;
	if (parent)
		parent->children.push_back(object);
	return *object;
}

SceneObject *SceneBuilder::Build(const ContentFiles::File &file)
{
	return MakeFrom(file, file.name, nullptr);
}

SceneObject *SceneBuilder::BuildChild(const ContentFiles::File &file, const std::string &name, const Json &json,
									  SceneObject &parent)
{
	where = {&file, &parent, &parent};
	ApplyChild(parent, name, json);
	return parent.children.empty() ? nullptr : parent.children.back();
}

SceneObject *SceneBuilder::MakeFrom(const ContentFiles::File &file, std::string name, SceneObject *parent)
{
	const Where before = where;
	SceneObject &object = MakeObject(std::move(name), parent);
	where = {&file, &object, &object};
	inside.push_back(&file);
	if (file.json.IsObject())
		Apply(object, file.json);
	else
		WrongKind(file.json, "an object with components and children");
	object.templateId = Content::TemplateId(file.name);
	inside.pop_back();
	where = before;
	return &object;
}

void SceneBuilder::Apply(SceneObject &object, const Json &json)
{
	const Where before = where;
	where.object = &object;
	if (const Json *from = json.Find("from"))
	{
		const ContentFiles::File *file = from->IsText() ? content.FindTemplateFile(from->Text()) : nullptr;
		if (!from->IsText())
			WrongKind(*from, "the name of a template");
		else if (!file)
		{
			std::vector<std::string> names;
			for (const auto *known : content.templateFiles)
				names.push_back(known->name);
			Unknown(*from, "template", from->Text(), std::move(names));
		}
		else if (std::find(inside.begin(), inside.end(), file) != inside.end())
			Problem(*from, "the template " + file->name + " would stand inside itself");
		else
		{
			const Where outer = where;
			where = {file, &object, &object};
			inside.push_back(file);
			Apply(object, file->json);
			inside.pop_back();
			where = outer;
			object.templateId = Content::TemplateId(file->name);
		}
	}
	for (const auto &[key, value] : json.Members())
		if (!ApplySetting(object, key, value))
			ApplyComponent(object, key, value);
	if (const Json *children = json.Find("children"))
		ApplyChildren(object, *children);
	where = before;
}

bool SceneBuilder::ApplySetting(SceneObject &object, const std::string &key, const Json &value)
{
	if (key.empty() || IsCapital(key[0]) || key.find_first_of("./") != key.npos)
		return false;
	member = nullptr;
	const auto load = [&]<class T>(T target)
	{
		ValueTraits<T>::Load(target, value, *this);
		return target;
	};
	if (key == "from" || key == "children")
		return true;
	if (key == "name")
		object.name = load(object.name);
	else if (key == "tag")
		object.tag = load(object.tag);
	else if (key == "layer")
	{
		object.layer = load(object.layer);
		if (object.layer < 0 || object.layer >= LayerCount)
		{
			Problem(value, "a layer is a number from 0 to 31");
			object.layer = 0;
		}
	}
	else if (key == "active")
		object.activeSelf = load(object.activeSelf);
	else if (key == "position")
		object.local.position = load(object.local.position);
	else if (key == "rotation")
		object.local.rotation = load(object.local.rotation);
	else if (key == "scale")
		object.local.scale = value.IsNumber() ? Vector3(static_cast<float>(value.Number())) : load(object.local.scale);
	else
		Unknown(value, "setting", key, {std::begin(settings), std::end(settings)});
	return true;
}

SceneObject *SceneBuilder::FollowPath(SceneObject &object, std::string_view path, const Json &at)
{
	SceneObject *target = &object;
	for (const std::string &step : Split(path, '/'))
	{
		SceneObject *next = target->Child(step);
		if (!next)
			next = target->FindBelow(step);
		if (!next)
		{
			std::vector<std::string> names;
			for (const SceneObject *child : target->Children())
				NamesBelow(*child, names);
			Unknown(at, "child", step, std::move(names));
			return nullptr;
		}
		target = next;
	}
	return target;
}

const ClassType *SceneBuilder::TakeClass(std::string &path, const Json &at, bool &isKnown)
{
	isKnown = true;
	const auto colon = path.rfind(':');
	if (colon == path.npos)
		return nullptr;
	const std::string name = path.substr(colon + 1);
	path.resize(colon);
	const ClassType *type = ClassType::Find(name);
	if (type)
		return type;
	isKnown = false;
	std::vector<std::string> names;
	for (const ClassType *known : ClassType::All())
		names.push_back(known->Name());
	Unknown(at, "class", name, std::move(names));
	return nullptr;
}

// "Class" or "Class 2" for the second of that class.
Component *SceneBuilder::FindComponent(SceneObject &object, const std::string &name, bool make, const Json &at)
{
	std::string className = name;
	int number = 1;
	if (const auto space = name.rfind(' ');
		space != name.npos && ParseNumber(std::string_view(name).substr(space + 1), number))
		className.resize(space);
	const ClassType *type = ClassType::Find(className);
	if (!type || !type->Is(TypeOf<Component>()) || type->IsAbstract())
	{
		std::vector<std::string> names;
		for (const ClassType *known : ClassType::All())
			if (known->Is(TypeOf<Component>()) && !known->IsAbstract())
				names.push_back(known->Name());
		Unknown(at, "component", className, std::move(names));
		return nullptr;
	}
	int seen = 0;
	for (Component *component : object.components)
		if (&component->Type() == type && ++seen == number)
			return component;
	if (!make)
	{
		std::vector<std::string> names;
		for (const Component *component : object.components)
			names.push_back(component->Type().Name());
		Unknown(at, "component here called", name, std::move(names));
		return nullptr;
	}
	if (number != seen + 1)
		Problem(at, "this is " + className + " number " + std::to_string(seen + 1) + " here");
	auto &component = static_cast<Component &>(*type->Make());
	object.Begin(component);
	return &component;
}

// "Class": {...}, "Child/Class": {...}, "Class.member": value, "Child/Class.member": value
void SceneBuilder::ApplyComponent(SceneObject &object, const std::string &key, const Json &value)
{
	std::string name = key;
	SceneObject *target = &object;
	if (const auto slash = name.rfind('/'); slash != name.npos)
	{
		target = FollowPath(object, std::string_view(name).substr(0, slash), value);
		name.erase(0, slash + 1);
	}
	if (!target)
		return;
	std::string field;
	const auto dot = name.find('.');
	if (dot != name.npos)
	{
		field = name.substr(dot + 1);
		name.resize(dot);
	}
	if (name.empty() || !IsCapital(name[0]))
	{
		Problem(value, "\"" + key + "\" names neither a setting nor a component");
		return;
	}
	Component *component = FindComponent(*target, name, dot == name.npos, value);
	if (!component)
		return;
	const SceneObject *before = where.object;
	where.object = target;
	Object *base = component;
	if (dot == std::string::npos)
		LoadFields(base, component->Type(), value);
	else if (const FieldType *type = component->Type().Field(field))
		LoadMember(static_cast<void *>(base), *type, value);
	else
	{
		std::vector<std::string> names;
		for (const FieldType &known : component->Type().Fields())
			names.push_back(known.name);
		Unknown(value, "member of " + component->Type().Name(), field, std::move(names));
	}
	where.object = const_cast<SceneObject *>(before);
}

void SceneBuilder::ApplyChildren(SceneObject &object, const Json &json)
{
	if (json.IsObject())
		for (const auto &[name, value] : json.Members())
			ApplyChild(object, name, value);
	else if (json.IsList())
		for (const Json &item : json.Items())
		{
			const Json *name = item.Find("name");
			const Json *from = item.IsText() ? &item : item.Find("from");
			auto &child = MakeObject(name ? name->Text() : from ? from->Text() : "Object", &object);
			if (item.IsText())
				Apply(child, Keep(Json::Object({{"from", item}})));
			else if (item.IsObject())
				Apply(child, item);
			else
				WrongKind(item, "an object or the name of a template");
		}
	else
		WrongKind(json, "an object of names and objects, or a list of objects");
}

void SceneBuilder::ApplyChild(SceneObject &object, const std::string &name, const Json &json)
{
	SceneObject *child = object.Child(name);
	if (!child)
		child = &MakeObject(name, &object);
	if (json.IsText())
		Apply(*child, Keep(Json::Object({{"from", json}})));
	else if (json.IsObject())
		Apply(*child, json);
	else
		WrongKind(json, "an object or the name of a template");
}

void SceneBuilder::Fill(Asset &asset, const ContentFiles::File &file)
{
	where = {&file, nullptr, nullptr};
	Object *base = &asset;
	LoadFields(base, asset.Type(), file.json);
}

// --- what texts name

Object *SceneBuilder::FindAsset(const Json &at, const ClassType &type)
{
	if (at.IsNull())
		return nullptr;
	if (!at.IsText())
	{
		WrongKind(at, "the name of a " + type.Name());
		return nullptr;
	}
	const auto [first, last] = content.assetsByName.equal_range(at.Text());
	Asset *found = nullptr;
	bool isWrongClass = false;
	for (auto it = first; it != last; ++it)
	{
		if (!it->second->Type().Is(type))
			isWrongClass = true;
		else if (!found)
			found = it->second;
		else if (found != it->second)
			Problem(at, "both " + found->Key() + " and " + it->second->Key() + " are called \"" + at.Text() +
							"\": write the whole path");
	}
	if (found)
		return found;
	if (isWrongClass)
	{
		Problem(at,
				"\"" + at.Text() + "\" is a " + first->second->Type().Name() + " where a " + type.Name() + " belongs");
		return nullptr;
	}
	std::vector<std::string> names;
	for (const auto &asset : content.assets)
		if (asset->Type().Is(type))
			names.push_back(asset->Name());
	Unknown(at, type.Name(), at.Text(), std::move(names));
	return nullptr;
}

// All objects that a path may mean, the nearest first: below the own object, then below each parent, up to the file's
// root.
std::vector<SceneObject *> SceneBuilder::FindObjects(std::string_view path) const
{
	if (!where.object)
		return {};
	if (path.empty() || path == "this")
		return {where.object};
	std::vector<SceneObject *> found;
	const auto steps = Split(path, '/');
	const auto visit = [&](auto &self, SceneObject &object, const SceneObject *done) -> void
	{
		if (object.Name() == steps[0])
		{
			SceneObject *target = &object;
			for (std::size_t i = 1; target && i < steps.size(); ++i)
				target = target->Child(steps[i]);
			if (target)
				found.push_back(target);
		}
		for (SceneObject *child : object.Children())
			if (child != done)
				self(self, *child, nullptr);
	};
	const SceneObject *done = nullptr;
	for (SceneObject *object = where.object; object; object = object->Parent())
	{
		visit(visit, *object, done);
		done = object;
		if (object == where.root)
			break;
	}
	return found;
}

Object *SceneBuilder::FindTarget(const Json &at, const std::function<bool(Object &)> &matches, std::string_view wanted)
{
	if (!at.IsText())
	{
		WrongKind(at, "the name of an object with a " + std::string(wanted));
		return nullptr;
	}
	std::string path = at.Text();
	if (path.empty())
	{
		Problem(at, "an empty text names nothing: write null for none, or \"this\"");
		return nullptr;
	}
	bool isKnown;
	const ClassType *type = TakeClass(path, at, isKnown);
	if (!isKnown)
		return nullptr;
	const auto pick = [&](auto &self, SceneObject &object) -> Object *
	{
		if (!type && matches(object))
			return &object;
		for (Component *component : object.Components())
			if ((!type || component->Type().Is(*type)) && matches(*component))
				return component;
		for (SceneObject *child : object.Children())
			if (Object *found = self(self, *child))
				return found;
		return nullptr;
	};
	const auto objects = FindObjects(path);
	for (SceneObject *object : objects)
		if (Object *found = pick(pick, *object))
			return found;
	const ContentFiles::File *file = content.FindTemplateFile(path);
	if (file)
		if (SceneObject *object = content.Template(file->key))
			if (Object *found = pick(pick, *object))
				return found;
	if (!objects.empty() || file)
	{
		Problem(at, "\"" + at.Text() + "\" has no " + std::string(wanted));
		return nullptr;
	}
	std::vector<std::string> names;
	if (where.root)
		NamesBelow(*where.root, names);
	for (const auto *known : content.templateFiles)
		names.push_back(known->name);
	Unknown(at, "object or template", path, std::move(names));
	return nullptr;
}

Loader::Binding SceneBuilder::FindBinding(const Json &at)
{
	std::string text = at.Text();
	std::string constant;
	bool hasConstant = false;
	if (const auto bracket = text.find('('); bracket != text.npos && text.back() == ')')
	{
		constant = text.substr(bracket + 1, text.size() - bracket - 2);
		hasConstant = !constant.empty();
		text.resize(bracket);
	}
	const auto dot = text.rfind('.');
	const std::string name = dot == text.npos ? text : text.substr(dot + 1);
	std::string path = dot == text.npos ? std::string() : text.substr(0, dot);
	bool isKnown;
	const ClassType *type = TakeClass(path, at, isKnown);
	if (!isKnown)
		return {};
	std::vector<SceneObject *> objects = FindObjects(path);
	if (path.empty())
		for (SceneObject *object = where.object; object && object != where.root;)
			objects.push_back(object = object->Parent());
	if (objects.empty())
	{
		std::vector<std::string> names;
		if (where.root)
			NamesBelow(*where.root, names);
		Unknown(at, "object", path, std::move(names));
		return {};
	}
	std::vector<std::string> names;
	for (SceneObject *object : objects)
		for (Component *component : object->Components())
		{
			if (type && !component->Type().Is(*type))
				continue;
			const OperationType *operation = component->Type().Operation(name);
			if (!operation)
			{
				for (const OperationType &known : component->Type().Operations())
					names.push_back(known.name);
				continue;
			}
			Binding binding{component, operation, nullptr};
			if (!hasConstant)
				return binding;
			if (!operation->argument)
			{
				Problem(at, name + " takes no value");
				return {};
			}
			auto parsed = Json::Parse(constant); // a text needs no quotes
			const Json &value = Keep(parsed ? std::move(*parsed) : Json(constant));
			const auto filled = operation->argument->Make();
			const int before = problems;
			operation->argument->Load(filled.get(), value, *this);
			Later([filled] {}); // stays until its references are linked
			if (problems != before)
				return {};
			binding.constant = filled;
			return binding;
		}
	Unknown(at, "operation", name, std::move(names));
	return {};
}

}
