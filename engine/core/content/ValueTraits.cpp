#include <array>
#include <cctype>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Loader::WrongKind(const Json &at, std::string_view wanted)
{
	Problem(at, std::string(at.KindName()) + " where " + std::string(wanted) + " belongs");
}

void Loader::LoadMember(void *target, const FieldType &field, const Json &json)
{
	void *member = static_cast<char *>(target) + field.offset;
	if (field.type->isRecord) // only what the file names of it changes
		return field.type->Load(member, json, *this);
	if (depth == 0)
		BeginMember(member);
	++depth;
	field.type->Load(member, json, *this);
	--depth;
}

void Loader::LoadFields(void *target, const ClassType &type, const Json &json)
{
	if (!json.IsObject())
	{
		for (const FieldType &field : type.Fields())
			if (field.isMain)
				return LoadMember(target, field, json);
		return WrongKind(json, "an object with members of " + type.Name());
	}
	// Files mostly keep the order of the description, so each search goes on where the last one ended.
	const std::vector<FieldType> &fields = type.Fields();
	std::size_t next = 0;
	const auto find = [&](const std::string &name) -> const FieldType *
	{
		for (std::size_t i = 0; i < fields.size(); ++i)
		{
			const FieldType &field = fields[next];
			next = next + 1 == fields.size() ? 0 : next + 1;
			if (field.name == name)
				return &field;
		}
		return nullptr;
	};
	for (const auto &[key, value] : json.Members())
	{
		if (const FieldType *field = find(key))
		{
			LoadMember(target, *field, value);
			continue;
		}
		if (key == "class" && type.Is(TypeOf<Asset>()))
			continue;
		std::vector<std::string_view> known;
		for (const FieldType &field : type.Fields())
			known.push_back(field.name);
		const auto nearest = Nearest(key, known);
		Problem(value, type.Name() + " has no member \"" + key + '"' +
						   (nearest.empty() ? "" : "; did you mean \"" + std::string(nearest) + "\"?"));
	}
}

std::shared_ptr<void> ValueType::Make() const
{
	return {New(), [this](void *value) { Delete(value); }};
}

namespace Detail
{

long long LoadEnum(long long current, const Json &json, Loader &loader, const EnumTable &table, std::string_view name)
{
	const auto parse = [&](const Json &item, long long value)
	{
		if (table.Parse(item.Text(), value))
			return value;
		const auto nearest = Nearest(item.Text(), table.Names());
		loader.Problem(item, "no " + std::string(name) + " \"" + item.Text() + '"' +
								 (nearest.empty() ? "" : "; did you mean \"" + std::string(nearest) + "\"?"));
		return value;
	};
	if (json.IsText())
		return parse(json, current);
	if (!json.IsList())
	{
		loader.WrongKind(json, Concat("a name of ", name));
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
	return name.empty() ? std::to_string(value) : std::string(name);
}

std::string Concat(std::string_view first, std::string_view second)
{
	return std::string(first).append(second);
}

void LoadReference(void *reference, const Json &json, Loader &loader, std::string_view typeName,
				   bool (*matches)(Object &), void (*assign)(void *reference, Object *found))
{
	if (!json.IsNull())
		loader.Later([=, &json, &loader] { assign(reference, loader.FindTarget(json, matches, typeName)); });
}

std::string PrintObject(const Object *object)
{
	return object ? object->DisplayName() : "none";
}

std::string PrintFields(const void *value, const ClassType &type)
{
	std::string text = type.Name() + " {";
	const char *separator = "";
	for (const FieldType &field : type.Fields())
	{
		text += separator + field.name + ": " + field.type->Print(static_cast<const char *>(value) + field.offset);
		separator = ", ";
	}
	return text + "}";
}

void CopyFields(void *to, const void *from, const ClassType &type)
{
	for (const FieldType &field : type.Fields())
		field.type->Copy(static_cast<char *>(to) + field.offset, static_cast<const char *>(from) + field.offset);
}

bool LoadNumbers(float *values, int count, const Json &json, Loader &loader, std::string_view wanted)
{
	if (!json.IsList() || json.Items().size() != static_cast<std::size_t>(count))
	{
		loader.WrongKind(json, wanted);
		return false;
	}
	for (int i = 0; i < count; ++i)
	{
		const Json &item = json.Items()[static_cast<std::size_t>(i)];
		if (!item.IsNumber())
		{
			loader.WrongKind(item, "a number");
			return false;
		}
		values[i] = static_cast<float>(item.Number());
	}
	return true;
}

bool LoadColor(Color &value, const Json &json, Loader &loader)
{
	if (json.IsList() && (json.Items().size() == 3 || json.Items().size() == 4))
	{
		std::array<float, 4> parts{0.0f, 0.0f, 0.0f, 1.0f};
		if (LoadNumbers(parts.data(), static_cast<int>(json.Items().size()), json, loader, "numbers"))
			value = {parts[0], parts[1], parts[2], parts[3]};
		return true;
	}
	const std::string &text = json.Text();
	if (!json.IsText() || (text.size() != 7 && text.size() != 9) || text[0] != '#')
		return false;
	std::array<float, 4> parts{0.0f, 0.0f, 0.0f, 1.0f};
	for (std::size_t i = 1; i < text.size(); i += 2)
	{
		const auto high = static_cast<unsigned char>(text[i]), low = static_cast<unsigned char>(text[i + 1]);
		if (!std::isxdigit(high) || !std::isxdigit(low))
			return false;
		parts[i / 2] = static_cast<float>(std::stoi(text.substr(i, 2), nullptr, 16)) / 255.0f;
	}
	value = {parts[0], parts[1], parts[2], parts[3]};
	return true;
}

}

}
