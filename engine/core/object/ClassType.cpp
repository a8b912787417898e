/*
 * Stores the reflection data of classes and finds them by name. While a class is being described,
 * Inherit copies in the base's entries and the Add functions append its own. RegisterClass files
 * the type under its name, where Find and All read it. The map holds bare pointers, so a
 * registered type must stay alive as long as lookups are made.
 */
#include "engine/core/object/ClassType.h"

#include <atomic>
#include <map>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// Written during registration, before any peer exists; read-only afterwards.
std::map<std::string, const ClassType *, std::less<>> &Registered()
{
	static std::map<std::string, const ClassType *, std::less<>> classes;
	return classes;
}

}

namespace Detail
{

std::size_t NextTypeIndex()
{
	static std::atomic<std::size_t> next{1}; // 0 is reserved for "no type"
	return next++;
}

}

bool ClassType::Is(const ClassType &other) const
{
	for (const ClassType *type = this; type; type = type->base)
		if (type == &other)
			return true;
	return false;
}

const FieldInfo *ClassType::Field(std::string_view fieldName) const
{
	for (const FieldInfo &field : fields)
		if (field.name == fieldName)
			return &field;
	return nullptr;
}

const MethodInfo *ClassType::Method(std::string_view methodName) const
{
	for (const MethodInfo &methodInfo : methods)
		if (methodInfo.name == methodName)
			return &methodInfo;
	return nullptr;
}

const ClassType *ClassType::Find(std::string_view name)
{
	const auto found = Registered().find(name);
	return found == Registered().end() ? nullptr : found->second;
}

std::vector<const ClassType *> ClassType::All()
{
	std::vector<const ClassType *> all;
	for (const auto &[name, type] : Registered())
		all.push_back(type);
	return all;
}

void ClassType::Inherit(const ClassType &baseType)
{
	base = &baseType;
	// These are copies, so entries added to the base later do not reach this class.
	fields.insert(fields.begin(), baseType.fields.begin(), baseType.fields.end());
	methods.insert(methods.begin(), baseType.methods.begin(), baseType.methods.end());
	lateUpdateOrder = baseType.lateUpdateOrder;
}

void ClassType::AddFields(std::string_view signature, std::span<const Member> members)
{
	const auto names = Detail::ValueNames(signature);
	// Names and members pair up by position, so both must come from the same template argument
	// list.
	for (std::size_t i = 0; i < members.size(); ++i)
		AddField(names[i], members[i]);
}

void ClassType::AddField(std::string_view fieldName, const Member &member)
{
	fields.push_back({std::string(fieldName), &member.valueType(), member.offset, false});
}

void ClassType::MarkLastFieldAsMain()
{
	// Rewrites the flag on every field, so a main field inherited from the base loses its mark and
	// only one remains.
	for (FieldInfo &field : fields)
		field.isMain = &field == &fields.back();
}

void ClassType::AddMethod(const MethodInfo &methodInfo)
{
	// Drops an inherited entry of the same name, which Method would otherwise find first.
	std::erase_if(methods, [&](const MethodInfo &known) { return known.name == methodInfo.name; });
	methods.push_back(methodInfo);
}

void ClassType::CacheCast(std::size_t index, std::ptrdiff_t offset) const
{
	// New slots start as castUnknown because 0 is a valid offset. Caching index 5 in an empty
	// vector makes six slots, and the other five still count as unknown.
	if (index >= castOffsets.size())
		castOffsets.resize(index + 1, castUnknown);
	castOffsets[index] = static_cast<std::int32_t>(offset);
}

void RegisterClass(const ClassType &type)
{
	// An existing entry is left untouched, and registering the same type twice is silent.
	const auto [found, isNew] = Registered().emplace(type.Name(), &type);
	if (!isNew && found->second != &type)
		LogError("[ClassType] Duplicate class name {}: keeping the first", type.Name());
}

}
