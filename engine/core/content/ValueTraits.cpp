/*
 * Moves values between JSON and C++ fields with the help of run-time class descriptions.
 * LoadFields matches JSON members to fields, and LoadField finds a field's address from its offset
 * and leaves the conversion to the field's type. The Detail functions convert enums, numbers and
 * colours, queue references, and print or copy described fields one by one. Bad input is reported
 * through the Loader or signalled by a false result.
 */
#include <array>
#include <cctype>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Loader::ReportTypeMismatch(const Json &at, std::string_view expected)
{
	ReportProblem(at, "expected " + std::string(expected) + ", found " + std::string(at.KindName()));
}

void Loader::LoadField(void *target, const FieldInfo &field, const Json &json)
{
	void *member = static_cast<char *>(target) + field.offset;
	// Returns before BeginField and the depth count, so that the fields inside a record can each
	// begin as a field of their own.
	if (field.type->isRecord) // merged: fields that the file omits keep their values
		return field.type->Load(member, json, *this);
	// Only the outermost load begins a field. Loads nested in it, as for the elements of a list,
	// belong to that field, and so does the work they defer.
	if (depth == 0)
		BeginField(member);
	++depth;
	field.type->Load(member, json, *this);
	--depth;
}

void Loader::LoadFields(void *target, const ClassType &type, const Json &json)
{
	if (!json.IsObject())
	{
		// A value that is no object goes to the field marked as main, if there is one: with a main
		// field `size`, 5 means the same as {"size": 5}.
		for (const FieldInfo &field : type.Fields())
			if (field.isMain)
				return LoadField(target, field, json);
		return ReportTypeMismatch(json, "an object with fields of " + type.Name());
	}
	// Files mostly follow the declaration order, so each search resumes where the previous one ended.
	const std::vector<FieldInfo> &fields = type.Fields();
	// For fields a, b, c the key b is found after two comparisons and leaves `next` at c. A key
	// that is out of order wraps round, and an unknown one costs one full circle. With no fields
	// the loop body doesn't run, so `fields[next]` isn't read.
	std::size_t next = 0;
	const auto find = [&](const std::string &name) -> const FieldInfo *
	{
		for (std::size_t i = 0; i < fields.size(); ++i)
		{
			const FieldInfo &field = fields[next];
			next = next + 1 == fields.size() ? 0 : next + 1;
			if (field.name == name)
				return &field;
		}
		return nullptr;
	};
	for (const auto &[key, value] : json.Members())
	{
		if (const FieldInfo *field = find(key))
		{
			LoadField(target, *field, value);
			continue;
		}
		// An asset's JSON may carry a "class" member that is no field, so it isn't reported as
		// unknown.
		if (key == "class" && type.Is(TypeOf<Asset>()))
			continue;
		std::vector<std::string_view> known;
		for (const FieldInfo &field : type.Fields())
			known.push_back(field.name);
		const auto closest = ClosestMatch(key, known);
		ReportProblem(value, type.Name() + " has no field \"" + key + '"' +
								 (closest.empty() ? "" : "; did you mean \"" + std::string(closest) + "\"?"));
	}
}

std::shared_ptr<void> ValueType::Make() const
{
	// A pointer to void can't know how to destroy its value, so the deleter calls back into this
	// ValueType, which has to outlive each pointer made here.
	return {New(), [this](void *value) { Delete(value); }};
}

namespace Detail
{

// A single name replaces the current value, while an array combines its names as flags: names
// worth 1 and 4 give 5, and an empty array gives 0.
long long LoadEnum(long long current, const Json &json, Loader &loader, const EnumTable &table, std::string_view name)
{
	// `value` is the fallback for an unknown name: the current value for a single name, 0 in an
	// array so that it adds no flag. This relies on Parse leaving it alone on failure.
	const auto parse = [&](const Json &item, long long value)
	{
		if (table.Parse(item.AsString(), value))
			return value;
		const auto closest = ClosestMatch(item.AsString(), table.Names());
		loader.ReportProblem(item, "no " + std::string(name) + " \"" + item.AsString() + '"' +
									   (closest.empty() ? "" : "; did you mean \"" + std::string(closest) + "\"?"));
		return value;
	};
	if (json.IsString())
		return parse(json, current);
	if (!json.IsArray())
	{
		loader.ReportTypeMismatch(json, Concat("a name of ", name));
		return current;
	}
	long long flags = 0;
	for (const Json &item : json.Items())
		flags |= parse(item, 0);
	return flags;
}

std::string PrintEnum(long long value, const EnumTable &table)
{
	const std::string_view name = table.NameOf(value);
	// A value without a name of its own, such as a combination of flags, is printed as a number.
	return name.empty() ? std::to_string(value) : std::string(name);
}

std::string Concat(std::string_view first, std::string_view second)
{
	return std::string(first).append(second);
}

void LoadReference(void *reference, const Json &json, Loader &loader, std::string_view typeName,
				   bool (*matches)(Object &), void (*assign)(void *reference, Object *found))
{
	// The target may not exist yet, so the lookup is queued. The callback keeps the address of the
	// reference and of the JSON, and neither may move before it runs. Null queues nothing.
	if (!json.IsNull())
		loader.Defer([=, &json, &loader] { assign(reference, loader.FindTarget(json, matches, typeName)); });
}

std::string PrintObject(const Object *object)
{
	return object ? object->DisplayName() : "none";
}

std::string PrintFields(const void *value, const ClassType &type)
{
	std::string text = type.Name() + " {";
	const char *separator = "";
	for (const FieldInfo &field : type.Fields())
	{
		text += separator + field.name + ": " + field.type->Print(static_cast<const char *>(value) + field.offset);
		separator = ", ";
	}
	return text + "}";
}

void CopyFields(void *to, const void *from, const ClassType &type)
{
	// Each type copies its own field, so members that the class doesn't describe keep their values
	// in the target.
	for (const FieldInfo &field : type.Fields())
		field.type->Copy(static_cast<char *>(to) + field.offset, static_cast<const char *>(from) + field.offset);
}

// Writes as it goes: [1, "x", 3] stores the 1 and then fails. Callers that must not end up with
// half a value pass a temporary, as LoadColor does.
bool LoadNumbers(float *values, int count, const Json &json, Loader &loader, std::string_view expected)
{
	if (!json.IsArray() || json.Items().size() != static_cast<std::size_t>(count))
	{
		loader.ReportTypeMismatch(json, expected);
		return false;
	}
	for (int i = 0; i < count; ++i)
	{
		const Json &item = json.Items()[static_cast<std::size_t>(i)];
		if (!item.IsNumber())
		{
			loader.ReportTypeMismatch(item, "a number");
			return false;
		}
		values[i] = static_cast<float>(item.AsNumber());
	}
	return true;
}

// False means that the JSON has no colour form, and nothing has been reported. An array of the
// right size returns true even if an item is bad, since LoadNumbers has reported it; the colour
// then stays unchanged.
bool LoadColor(Color &value, const Json &json, Loader &loader)
{
	if (json.IsArray() && (json.Items().size() == 3 || json.Items().size() == 4))
	{
		std::array<float, 4> parts{0.0f, 0.0f, 0.0f, 1.0f};
		if (LoadNumbers(parts.data(), static_cast<int>(json.Items().size()), json, loader, "numbers"))
			value = {parts[0], parts[1], parts[2], parts[3]};
		return true;
	}
	const std::string &text = json.AsString();
	// Either #rrggbb or #rrggbbaa; without the last pair alpha stays 1.
	if (!json.IsString() || (text.size() != 7 && text.size() != 9) || text[0] != '#')
		return false;
	std::array<float, 4> parts{0.0f, 0.0f, 0.0f, 1.0f};
	// "#ff8000" gives 255/255 = 1 at i = 1, 128/255 = 0.502 at i = 3 and 0 at i = 5, with i / 2 as
	// the channel.
	for (std::size_t i = 1; i < text.size(); i += 2)
	{
		const auto high = static_cast<unsigned char>(text[i]), low = static_cast<unsigned char>(text[i + 1]);
		// std::stoi alone would accept a pair such as "+f" and throw on one without digits.
		if (!std::isxdigit(high) || !std::isxdigit(low))
			return false;
		parts[i / 2] = static_cast<float>(std::stoi(text.substr(i, 2), nullptr, 16)) / 255.0f;
	}
	value = {parts[0], parts[1], parts[2], parts[3]};
	return true;
}

}

}
