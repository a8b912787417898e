/*
 * Turns parsed JSON into scene objects, components and assets. Building creates objects and loads
 * plain values straight away, but queues work such as reference lookups through Defer, because the
 * targets may not exist yet. Finish runs that queue and then tells the listeners that their
 * objects are loaded. The current context (file, object, root) decides which file a problem is
 * reported against and where lookups start and stop, so it is stored with each queued item and set
 * again before that item runs. Queued items point into the JSON they came from, so that JSON has
 * to stay alive and in place until Finish returns.
 */
#include "engine/core/content/SceneBuilder.h"

#include <algorithm>
#include <cctype>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

// Settings are lower-case, and so are a few classes.
bool IsComponentKey(std::string_view key)
{
	// An upper-case first letter is enough, even if no such class exists. A misspelt class thus
	// gets as far as FindComponent, which can suggest the right one.
	return !key.empty() && ((key[0] >= 'A' && key[0] <= 'Z') || ClassType::Find(key));
}

// Has to stay in step with the keys that ApplySetting handles: IsTemplateKey accepts names from
// this list, and suggestions for a misspelt setting are drawn from it.
constexpr std::string_view settings[] = {"name",     "tag",   "layer", "active",  "position",
										 "rotation", "scale", "from",  "children"};

// Adds the object itself first, then its whole subtree depth first. Duplicate names stay in, which
// does no harm as the list only feeds suggestions.
void CollectNames(const SceneObject &object, std::vector<std::string> &names)
{
	names.push_back(object.Name());
	for (const SceneObject *child : object.Children())
		CollectNames(*child, names);
}

}

// Checks the form of a key, not its target: anything with a dot or slash passes, whether or not
// the child or field exists. ApplyComponent reports those when the template is applied.
bool SceneBuilder::IsTemplateKey(std::string_view key)
{
	return IsComponentKey(key) || key.find_first_of("./") != key.npos || std::ranges::count(settings, key) > 0;
}

void SceneBuilder::ReportProblem(const Json &at, const std::string &message)
{
	// FindBinding compares this count before and after loading an argument to learn whether the
	// load failed.
	++problemCount;
	content.AddProblem({.file = context.file ? context.file->key + ".json" : std::string(),
						.line = at.Line(),
						.path = context.file ? context.file->json.PathOf(at) : std::string(),
						.message = message});
}

void SceneBuilder::ReportUnknown(const Json &at, const std::string &what, std::string_view name,
								 std::vector<std::string> known)
{
	// The views point into `known`, and the closest match may be one of them, so `known` has to
	// live until the message is put together.
	const std::vector<std::string_view> views(known.begin(), known.end());
	const auto closest = ClosestMatch(name, views);
	ReportProblem(at, "no " + what + " \"" + std::string(name) + '"' +
						  (closest.empty() ? "" : "; did you mean \"" + std::string(closest) + "\"?"));
}

// --- Deferred work

void SceneBuilder::BeginField(const void *value)
{
	// Loading a field again replaces its earlier value, so work still queued for it has to go. If
	// a template sets a reference to "Door" and the object using the template sets null, the null
	// queues nothing, and the template's callback would otherwise still assign Door in Finish.
	member = value;
	// The set spares a scan of the whole queue for fields that have deferred nothing.
	if (!fieldsWithDeferredWork.empty() && fieldsWithDeferredWork.erase(value))
		std::erase_if(deferred, [value](const DeferredWork &callback) { return callback.member == value; });
}

void SceneBuilder::Defer(std::function<void()> callback)
{
	// The context and field are captured now, because both will have moved on by the time Finish
	// runs the callback.
	deferred.push_back({std::move(callback), context, member});
	fieldsWithDeferredWork.insert(member);
}

void SceneBuilder::Finish()
{
	// References are resolved before the listeners are called, so OnLoaded sees them in place. The
	// loop uses an index because a growing vector would invalidate iterators.
	for (std::size_t i = 0; i < deferred.size(); ++i) // a callback may defer more
	{
		// Moved out of the queue before the call: a callback that defers more can reallocate the
		// vector, and a reference into it would dangle.
		const DeferredWork item = std::move(deferred[i]);
		context = item.context;
		member = item.member;
		item.callback();
	}
	deferred.clear();
	fieldsWithDeferredWork.clear();
	// The list is emptied before the loop, so a notice added by a listener can't disturb the
	// vector being iterated.
	for (const LoadNotice &notice : std::exchange(loadNotices, {}))
	{
		context = notice.context;
		notice.listener->OnLoaded(*notice.json, *this);
	}
}

const Json &SceneBuilder::Retain(Json json)
{
	// Each value has its own allocation, so its address holds when the vector grows. Deferred
	// callbacks and load notices keep pointers to it.
	return *ownedValues.emplace_back(std::make_unique<Json>(std::move(json)));
}

// --- Objects

SceneObject &SceneBuilder::MakeObject(std::string name, SceneObject *parent)
{
	// A parent's child list takes the new object at its end. Without a parent no child list holds
	// it, and the pointer that Build returns is how the caller gets hold of it.
	auto *object = new SceneObject(content.app, std::move(name));
	object->parent = parent;
	object->transformDirty = true;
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
	// The parent acts as the root, so a reference in one root object of a scene can climb to the
	// parent and find the others.
	context = {&file, &parent, &parent};
	ApplyChild(parent, name, json);
	return parent.children.empty() ? nullptr : parent.children.back();
}

SceneObject *SceneBuilder::MakeFrom(const ContentFiles::File &file, std::string name, SceneObject *parent)
{
	// The new object is both start and root of the context, so references inside the file can't
	// climb out of it into the parent. The previous context comes back at the end.
	const Context before = context;
	SceneObject &object = MakeObject(std::move(name), parent);
	context = {&file, &object, &object};
	fileStack.push_back(&file);
	if (file.json.IsObject())
		Apply(object, file.json);
	else
		ReportTypeMismatch(file.json, "an object with components and children");
	// Set after Apply, which stores the id of the template named by "from". A file Guard that
	// builds on Npc thus ends up with Guard's id.
	object.templateId = Content::TemplateId(file.name);
	fileStack.pop_back();
	context = before;
	return &object;
}

// Applies the "from" template first, then the settings and components of this JSON, then its
// children, whatever their order in the file. Later values overwrite earlier ones, which is how an
// object overrides its template.
void SceneBuilder::Apply(SceneObject &object, const Json &json)
{
	const Context before = context;
	context.object = &object;
	if (const Json *from = json.Find("from"))
	{
		const ContentFiles::File *file = from->IsString() ? content.FindTemplateFile(from->AsString()) : nullptr;
		if (!from->IsString())
			ReportTypeMismatch(*from, "the name of a template");
		else if (!file)
		{
			// Gathers the known template names for the suggestion in the message.
			std::vector<std::string> names;
			for (const auto *known : content.templateFiles)
				names.push_back(known->name);
			ReportUnknown(*from, "template", from->AsString(), std::move(names));
		}
		else if (std::find(fileStack.begin(), fileStack.end(), file) != fileStack.end())
			ReportProblem(*from, "the template " + file->name + " contains itself");
		else
		{
			// The template is applied to this same object, but in its own context: problems name
			// the template's file, and its references stay within this object's subtree. The file
			// stack holds the templates being applied, so one that leads back to itself is
			// reported instead of recursing forever.
			const Context outer = context;
			context = {file, &object, &object};
			fileStack.push_back(file);
			Apply(object, file->json);
			fileStack.pop_back();
			context = outer;
			// Written after the nested Apply, so the template named here replaces the id of
			// whatever that template is itself based on.
			object.templateId = Content::TemplateId(file->name);
		}
	}
	// Children come after this loop, so a key such as "Lamp/Light.range" finds a Lamp that the
	// template made, not one that only the "children" member of this JSON adds.
	for (const auto &[key, value] : json.Members())
		if (!ApplySetting(object, key, value))
			ApplyComponent(object, key, value);
	if (const Json *children = json.Find("children"))
		ApplyChildren(object, *children);
	context = before;
}

bool SceneBuilder::ApplySetting(SceneObject &object, const std::string &key, const Json &value)
{
	// False hands the key on to ApplyComponent. An unknown setting still returns true, since it
	// has been reported here and would otherwise be reported twice.
	if (key.empty() || IsComponentKey(key) || key.find_first_of("./") != key.npos)
		return false;
	// Work deferred by a setting belongs to no field. Left at the last component field, `member`
	// would let a later load of that field discard it.
	member = nullptr;
	// Loads into a copy that starts out with the current value, so a loader that rejects its input
	// and leaves the target alone keeps the setting as it was.
	const auto load = [&]<class T>(T target)
	{
		ValueTraits<T>::Load(target, value, *this);
		return target;
	};
	// Apply handles these two itself; they only need to be recognised here.
	if (key == "from" || key == "children")
		return true;
	// A plain number for "scale" goes to all three axes, so 2 means (2, 2, 2).
	if (key == "name")
		object.name = load(object.name);
	else if (key == "tag")
		object.tag = load(object.tag);
	else if (key == "layer")
	{
		object.layer = load(object.layer);
		// An out-of-range layer is reported and becomes 0, so the object is never left with an
		// index outside the layers.
		if (object.layer < 0 || object.layer >= LayerCount)
		{
			ReportProblem(value, "a layer is a number from 0 to 31");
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
		object.local.scale =
			value.IsNumber() ? Vector3(static_cast<float>(value.AsNumber())) : load(object.local.scale);
	else
		ReportUnknown(value, "setting", key, {std::begin(settings), std::end(settings)});
	return true;
}

// Each step prefers a direct child and then falls back to any descendant, so "Arm/Hand" also finds
// a Hand several levels below Arm. Returns null after reporting the first step that fails.
SceneObject *SceneBuilder::FollowPath(SceneObject &object, std::string_view path, const Json &at)
{
	SceneObject *target = &object;
	for (const std::string &step : Split(path, '/'))
	{
		SceneObject *next = target->Child(step);
		if (!next)
			next = target->FindDescendant(step);
		if (!next)
		{
			// Suggestions come from below the last object reached, as that is where the step was
			// looked for.
			std::vector<std::string> names;
			for (const SceneObject *child : target->Children())
				CollectNames(*child, names);
			ReportUnknown(at, "child", step, std::move(names));
			return nullptr;
		}
		target = next;
	}
	return target;
}

const ClassType *SceneBuilder::StripClassSuffix(std::string &path, const Json &at, bool &isKnown)
{
	// Null has two meanings: no suffix, or an unknown class. Callers have to test `isKnown` to
	// tell them apart.
	isKnown = true;
	const auto colon = path.rfind(':');
	if (colon == path.npos)
		return nullptr;
	// "Door:Hinge" gives the class Hinge and leaves "Door" in the path; ":Hinge" leaves an empty
	// path. The name is copied out before the path is cut.
	const std::string name = path.substr(colon + 1);
	path.resize(colon);
	const ClassType *type = ClassType::Find(name);
	if (type)
		return type;
	isKnown = false;
	std::vector<std::string> names;
	for (const ClassType *known : ClassType::All())
		names.push_back(known->Name());
	ReportUnknown(at, "class", name, std::move(names));
	return nullptr;
}

// "Class" or "Class 2" for the second of that class.
Component *SceneBuilder::FindComponent(SceneObject &object, const std::string &name, bool make, const Json &at)
{
	// "Light 2" becomes class Light and number 2. If the text after the last space is no number,
	// the whole name is taken as the class.
	std::string className = name;
	int number = 1;
	if (const auto space = name.rfind(' ');
		space != name.npos && ParseNumber(std::string_view(name).substr(space + 1), number))
		className.resize(space);
	const ClassType *type = ClassType::Find(className);
	// Abstract classes are refused because the component may have to be created below, and the
	// suggestions leave them out for the same reason.
	if (!type || !type->Is(TypeOf<Component>()) || type->IsAbstract())
	{
		std::vector<std::string> names;
		for (const ClassType *known : ClassType::All())
			if (known->Is(TypeOf<Component>()) && !known->IsAbstract())
				names.push_back(known->Name());
		ReportUnknown(at, "component", className, std::move(names));
		return nullptr;
	}
	// Counts exact classes, so an instance of a derived class doesn't shift the numbers.
	int seen = 0;
	for (Component *component : object.components)
		if (&component->Type() == type && ++seen == number)
			return component;
	// Keys of the form "Class.member" change an existing component and don't create one.
	if (!make)
	{
		std::vector<std::string> names;
		for (const Component *component : object.components)
			names.push_back(component->Type().Name());
		ReportUnknown(at, "component here called", name, std::move(names));
		return nullptr;
	}
	// A new component has to be the next of its class. With one Light present, "Light 2" adds the
	// second without complaint, while "Light 3" is reported and still adds the second.
	if (number != seen + 1)
		ReportProblem(at, "this is " + className + " number " + std::to_string(seen + 1) + " here");
	// The cast relies on the check above that the class is a component.
	auto &component = static_cast<Component &>(*type->Make());
	object.AttachComponent(component);
	return &component;
}

// "Class": {...}, "Child/Class": {...}, "Class.member": value, "Child/Class.member": value
void SceneBuilder::ApplyComponent(SceneObject &object, const std::string &key, const Json &value)
{
	// The path is cut off before the dot is looked for, so a child's name may contain dots:
	// "Mk.2/Light.range" gives the path "Mk.2", the component Light and the field range.
	std::string name = key;
	SceneObject *target = &object;
	if (const auto slash = name.rfind('/'); slash != name.npos)
	{
		target = FollowPath(object, std::string_view(name).substr(0, slash), value);
		name.erase(0, slash + 1);
	}
	// FollowPath has reported the missing child already.
	if (!target)
		return;
	std::string field;
	const auto dot = name.find('.');
	if (dot != name.npos)
	{
		field = name.substr(dot + 1);
		name.resize(dot);
	}
	// ApplySetting passes on any key with a dot or slash, so what remains may be no component at
	// all, as in "Door/open".
	if (!IsComponentKey(name))
	{
		ReportProblem(value, "\"" + key + "\" names neither a setting nor a component");
		return;
	}
	Component *component = FindComponent(*target, name, dot == name.npos, value);
	if (!component)
		return;
	const SceneObject *before = context.object;
	// References in the value are looked up from the object that holds the component, which for a
	// key with a path is not the object being applied.
	context.object = target;
	// Both calls below pass this pointer on as void *, to which LoadField adds a field's offset,
	// so both start from the same Object address.
	Object *base = component;
	// Queued once for each key that touches the component, so one set by both a template and its
	// user gets two notices, each with its own JSON.
	NotifyWhenLoaded(*base, value);
	if (dot == std::string::npos)
		LoadFields(base, component->Type(), value);
	else if (const FieldInfo *type = component->Type().Field(field))
		LoadField(static_cast<void *>(base), *type, value);
	else
	{
		std::vector<std::string> names;
		for (const FieldInfo &known : component->Type().Fields())
			names.push_back(known.name);
		ReportUnknown(value, "field of " + component->Type().Name(), field, std::move(names));
	}
	context.object = const_cast<SceneObject *>(before);
}

void SceneBuilder::ApplyChildren(SceneObject &object, const Json &json)
{
	// The object form merges by name into existing children, while the array form makes a new
	// child for each item: ["Tree", "Tree"] gives two trees.
	if (json.IsObject())
		for (const auto &[name, value] : json.Members())
			ApplyChild(object, name, value);
	else if (json.IsArray())
		for (const Json &item : json.Items())
		{
			const Json *name = item.Find("name");
			// A bare string is short for {"from": string}. Without a "name" the child takes the
			// template's name, or "Object" if it has none.
			const Json *from = item.IsString() ? &item : item.Find("from");
			auto &child = MakeObject(name ? name->AsString() : from ? from->AsString() : "Object", &object);
			if (item.IsString())
				Apply(child, Retain(Json::Object({{"from", item}})));
			else if (item.IsObject())
				Apply(child, item);
			else
				ReportTypeMismatch(item, "an object or the name of a template");
		}
	else
		ReportTypeMismatch(json, "an object of names and objects, or an array of objects");
}

void SceneBuilder::ApplyChild(SceneObject &object, const std::string &name, const Json &json)
{
	// A child that already exists, for instance from a template, is changed in place, so the JSON
	// needs to list only the differences.
	SceneObject *child = object.Child(name);
	if (!child)
		child = &MakeObject(name, &object);
	// The string form is wrapped as {"from": json}. Retain keeps the wrapper alive, as queued work
	// may point into it after this call.
	if (json.IsString())
		Apply(*child, Retain(Json::Object({{"from", json}})));
	else if (json.IsObject())
		Apply(*child, json);
	else
		ReportTypeMismatch(json, "an object or the name of a template");
}

void SceneBuilder::LoadAsset(Asset &asset, const ContentFiles::File &file)
{
	// With no object in the context VisitObjects finds nothing, so an object reference in an asset
	// can resolve only to a template.
	context = {&file, nullptr, nullptr};
	Object *base = &asset;
	LoadFields(base, asset.Type(), file.json);
	NotifyWhenLoaded(asset, file.json);
}

// Searches depth first and compares values, not member names. The result points into `json` and
// lives no longer than it.
const Json *FindString(const Json &json, std::string_view text)
{
	if (json.IsString() && json.AsString() == text)
		return &json;
	for (const Json &item : json.Items())
		if (const Json *found = FindString(item, text))
			return found;
	for (const auto &[name, value] : json.Members())
		if (const Json *found = FindString(value, text))
			return found;
	return nullptr;
}

void SceneBuilder::NotifyWhenLoaded(Object &object, const Json &json)
{
	// Classes without the listener interface are skipped. The context is kept so that lookups made
	// in OnLoaded start from the right object.
	if (auto *listener = object.Type().Cast<ILoadListener>(&object))
		loadNotices.push_back({listener, &json, context});
}

// --- Reference resolution

Object *SceneBuilder::FindAsset(const Json &at, const ClassType &type)
{
	// Null is a valid way to say "no asset" and is no problem.
	if (at.IsNull())
		return nullptr;
	if (!at.IsString())
	{
		ReportTypeMismatch(at, "the name of a " + type.Name());
		return nullptr;
	}
	// Several assets can share a name, so the class asked for decides between them.
	const auto [first, last] = content.assetsByName.equal_range(at.AsString());
	Asset *found = nullptr;
	bool isWrongClass = false;
	for (auto it = first; it != last; ++it)
	{
		// An asset of another class is only noted for the message below. Two different assets of
		// the right class are reported as ambiguous and the first is kept; the same asset listed
		// twice is fine.
		if (!it->second->Type().Is(type))
			isWrongClass = true;
		else if (!found)
			found = it->second;
		else if (found != it->second)
			ReportProblem(at, "both " + found->Key() + " and " + it->second->Key() + " are called \"" + at.AsString() +
								  "\": use the full key");
	}
	if (found)
		return found;
	if (isWrongClass)
	{
		ReportProblem(at, "expected a " + type.Name() + ", but \"" + at.AsString() + "\" is a " +
							  first->second->Type().Name());
		return nullptr;
	}
	std::vector<std::string> names;
	for (const auto &asset : content.assets)
		if (asset->Type().Is(type))
			names.push_back(asset->Name());
	ReportUnknown(at, type.Name(), at.AsString(), std::move(names));
	return nullptr;
}

// Visits the objects that match a path, nearest first: in the current object's subtree, then in each ancestor's, up to
// the root of the file.
void SceneBuilder::VisitObjects(std::string_view path, const std::function<bool(SceneObject &)> &isDone) const
{
	if (!context.object)
		return;
	// The current object is the one candidate here, so the result of isDone doesn't matter.
	if (path.empty() || path == "this")
	{
		isDone(*context.object);
		return;
	}
	const auto steps = Split(path, '/');
	// The first step may match at any depth, but each later one must be a direct child:
	// "Door/Handle" finds a Door anywhere below and a Handle right under it. `visited` is the
	// subtree searched in the previous round. It can only be a direct child of the ancestor, so
	// deeper calls pass null.
	const auto visit = [&](auto &self, SceneObject &object, const SceneObject *visited) -> bool
	{
		if (object.Name() == steps[0])
		{
			SceneObject *target = &object;
			for (std::size_t i = 1; target && i < steps.size(); ++i)
				target = target->Child(steps[i]);
			if (target && isDone(*target))
				return true;
		}
		for (SceneObject *child : object.Children())
			if (child != visited && self(self, *child, nullptr))
				return true;
		return false;
	};
	const SceneObject *visited = nullptr;
	// Climbs one parent per round. The exchange remembers the object just searched so that its
	// parent's round skips it. The root is searched too before the loop ends.
	for (SceneObject *object = context.object; object; visited = std::exchange(object, object->Parent()))
		if (visit(visit, *object, visited) || object == context.root)
			break;
}

// Looks among the objects around the context first, then in a template of that name. Problems are
// reported here, and the result is then null.
Object *SceneBuilder::FindTarget(const Json &at, const std::function<bool(Object &)> &matches,
								 std::string_view expected)
{
	if (!at.IsString())
	{
		ReportTypeMismatch(at, "the name of an object with a " + std::string(expected));
		return nullptr;
	}
	std::string path = at.AsString();
	// Checked before the class suffix is stripped, because ":Hinge" is valid: its empty path means
	// the current object.
	if (path.empty())
	{
		ReportProblem(at, "empty reference: use null or \"this\"");
		return nullptr;
	}
	bool isKnown;
	const ClassType *type = StripClassSuffix(path, at, isKnown);
	if (!isKnown)
		return nullptr;
	// Tries the object itself unless a class was given, then its components, then its children
	// depth first. A reference to "Door" can therefore end at a component on one of Door's
	// children.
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
	// Tells an object that lacks the expected part from a name that matches nothing; each gets its
	// own message.
	bool hasObject = false;
	Object *nearest = nullptr;
	// Returning false for an object with nothing suitable lets the search go on to farther objects
	// of the same name.
	VisitObjects(path,
				 [&](SceneObject &object)
				 {
					 hasObject = true;
					 nearest = pick(pick, object);
					 return nearest != nullptr;
				 });
	if (nearest)
		return nearest;
	const ContentFiles::File *file = content.FindTemplateFile(path);
	if (file)
		if (SceneObject *object = content.Template(file->key))
			if (Object *found = pick(pick, *object))
				return found;
	if (hasObject || file)
	{
		ReportProblem(at, "\"" + at.AsString() + "\" has no " + std::string(expected));
		return nullptr;
	}
	std::vector<std::string> names;
	if (context.root)
		CollectNames(*context.root, names);
	for (const auto *known : content.templateFiles)
		names.push_back(known->name);
	ReportUnknown(at, "object or template", path, std::move(names));
	return nullptr;
}

// Takes a reference apart from the right. "Door:Hinge.Open(90)" gives the constant "90", then the
// method Open, then the class Hinge, and leaves the path "Door". The first matching component that
// has the method is bound.
Loader::Binding SceneBuilder::FindBinding(const Json &at)
{
	std::string text = at.AsString();
	std::string constant;
	bool hasConstant = false;
	// Has to come before the search for the dot, or "SetSpeed(1.5)" would be split inside its
	// number. The first opening and the final closing bracket count, so the argument may hold
	// brackets itself. Empty brackets mean no constant.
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
	const ClassType *type = StripClassSuffix(path, at, isKnown);
	if (!isKnown)
		return {};
	std::vector<SceneObject *> objects;
	// Returning false collects every match, nearest first, since the nearest object may lack the
	// method.
	VisitObjects(path,
				 [&](SceneObject &object)
				 {
					 objects.push_back(&object);
					 return false;
				 });
	// For an empty path VisitObjects yields just the current object, so the ancestors up to the
	// root are added here. A bare method name can thus reach a component higher up.
	if (path.empty())
		for (SceneObject *object = context.object; object && object != context.root;)
			objects.push_back(object = object->Parent());
	if (objects.empty())
	{
		std::vector<std::string> names;
		if (context.root)
			CollectNames(*context.root, names);
		ReportUnknown(at, "object", path, std::move(names));
		return {};
	}
	// Collects the methods of the components that were passed over, for the suggestion at the end.
	std::vector<std::string> names;
	for (SceneObject *object : objects)
		for (Component *component : object->Components())
		{
			if (type && !component->Type().Is(*type))
				continue;
			const MethodInfo *methodInfo = component->Type().Method(name);
			if (!methodInfo)
			{
				for (const MethodInfo &known : component->Type().Methods())
					names.push_back(known.name);
				continue;
			}
			Binding binding{component, methodInfo, nullptr};
			if (!hasConstant)
				return binding;
			if (!methodInfo->argument)
			{
				ReportProblem(at, name + " takes no argument");
				return {};
			}
			auto parsed = Json::Parse(constant); // a string argument may be unquoted
			// "90" parses as a number, while a word such as red does not parse and becomes a
			// string. The value is retained because loading it may queue work that points to it.
			const Json &value = Retain(parsed ? std::move(*parsed) : Json(constant));
			const auto argument = methodInfo->argument->Make();
			// Load returns no result, so a changed problem count is the sign that it failed.
			const int before = problemCount;
			methodInfo->argument->Load(argument.get(), value, *this);
			// Needed even when the load fails: the binding is then dropped, but callbacks queued
			// by Load may still write into the argument.
			Defer([argument] {}); // keeps the value alive until its references are resolved
			if (problemCount != before)
				return {};
			binding.constant = argument;
			return binding;
		}
	ReportUnknown(at, "method", name, std::move(names));
	return {};
}

}
