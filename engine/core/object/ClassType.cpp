#include "engine/core/object/ClassType.h"

#include <atomic>
#include <map>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// Filled by explicit registration before any peer is made, then only read.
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
	static std::atomic<std::size_t> next{1}; // 0 is no type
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

const FieldType *ClassType::Field(std::string_view fieldName) const
{
	for (const FieldType &field : fields)
		if (field.name == fieldName)
			return &field;
	return nullptr;
}

const OperationType *ClassType::Operation(std::string_view operationName) const
{
	for (const OperationType &operation : operations)
		if (operation.name == operationName)
			return &operation;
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
	fields.insert(fields.begin(), baseType.fields.begin(), baseType.fields.end());
	operations.insert(operations.begin(), baseType.operations.begin(), baseType.operations.end());
	lateOrder = baseType.lateOrder;
}

void ClassType::AddField(const char *fieldName, const ValueType &valueType, std::ptrdiff_t offset)
{
	fields.push_back({fieldName, &valueType, offset, false});
}

void ClassType::MarkLastFieldAsMain()
{
	for (FieldType &field : fields)
		field.isMain = &field == &fields.back();
}

void ClassType::AddOperation(const OperationType &operation)
{
	std::erase_if(operations, [&](const OperationType &known) { return known.name == operation.name; });
	operations.push_back(operation);
}

void ClassType::Remember(std::size_t index, std::ptrdiff_t offset) const
{
	if (index >= casts.size())
		casts.resize(index + 1, unknown);
	casts[index] = static_cast<std::int32_t>(offset);
}

void RegisterClass(const ClassType &type)
{
	const auto [place, isNew] = Registered().emplace(type.Name(), &type);
	if (!isNew && place->second != &type)
		LogError("[ClassType] Two classes are called {}: content files get the first", type.Name());
}

}
