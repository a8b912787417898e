#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class ClassType;
class ValueType;
template <class T> class ClassInfo;

// The type of T as described in T::Describe, made at its first use. Needs Describe.h only where T's own source is.
template <class T> const ClassType &TypeOf();

namespace Detail
{
std::size_t NextTypeIndex();
template <class T> inline const std::size_t typeIndex = NextTypeIndex();

// "Talvaro::Bell" as the compiler names it, without the namespace.
template <class T> constexpr std::string_view TypeName()
{
	std::string_view text = __PRETTY_FUNCTION__;
	text.remove_prefix(text.find("T = ") + 4);
	text.remove_suffix(1);
	if (text.find('<') == text.npos)
		if (auto colon = text.rfind(':'); colon != text.npos)
			text.remove_prefix(colon + 1);
	return text;
}
}

// One described member of a class or record.
struct FieldType
{
	std::string name;
	const ValueType *type = nullptr;
	std::ptrdiff_t offset = 0; // from the object, or from the record
	bool isMain = false;       // a content file may give this value in place of the whole component or record
};

// One operation that events in content files may call.
struct OperationType
{
	std::string name;
	const ValueType *argument = nullptr; // none: called without one
	void (*call)(Object &target, const OperationType &self, const void *argument) = nullptr;
	alignas(std::max_align_t) unsigned char method[16] = {}; // the member function
};

// Where in the late part of a frame a class has its step.
enum class LateStep
{
	Entities,
	Default,
	Cameras, // cameras and what follows others
};

// What is known of a class: made once per process from its description and never changed afterwards.
class ClassType
{
public:
	const std::string &Name() const { return name; }
	const ClassType *Base() const { return base; }
	bool IsAbstract() const { return create == nullptr; }
	bool Is(const ClassType &other) const; // or derived from it

	// A new object with the defaults of its members; for classes that are not abstract.
	Object *Make() const
	{
		Object *object = create();
		object->type = this;
		return object;
	}

	// The object as a T, a class or an interface, or none. `object` must be exactly of this type.
	template <class T> T *Cast(Object *object) const
	{
		const std::size_t index = Detail::typeIndex<T>;
		if (index < casts.size() && casts[index] != unknown)
			return casts[index] == never ? nullptr
										 : reinterpret_cast<T *>(reinterpret_cast<char *>(object) + casts[index]);
		T *found = dynamic_cast<T *>(object);
		Remember(index, found ? reinterpret_cast<char *>(found) - reinterpret_cast<char *>(object) : never);
		return found;
	}

	// Those of the bases first.
	const std::vector<FieldType> &Fields() const { return fields; }
	const FieldType *Field(std::string_view fieldName) const;
	const std::vector<OperationType> &Operations() const { return operations; }
	const OperationType *Operation(std::string_view operationName) const;

	// All classes that have been registered, by name.
	static const ClassType *Find(std::string_view name);
	static std::vector<const ClassType *> All();

private:
	template <class T> friend class ClassInfo;
	template <class T> friend const ClassType &TypeOf();
	friend class SceneSteps;
	friend void RegisterClass(const ClassType &type);

	static constexpr std::int32_t unknown = std::numeric_limits<std::int32_t>::min();
	static constexpr std::int32_t never = unknown + 1;

	// The part of ClassInfo that does not depend on the class, compiled once.
	void Inherit(const ClassType &baseType);
	void AddField(const char *fieldName, const ValueType &valueType, std::ptrdiff_t offset);
	void MarkLastFieldAsMain();
	void AddOperation(const OperationType &operation); // replaces one of the same name

	void Remember(std::size_t index, std::ptrdiff_t offset) const;

	std::string name;
	const ClassType *base = nullptr;
	Object *(*create)() = nullptr; // none for abstract classes and for records
	std::vector<FieldType> fields;
	std::vector<OperationType> operations;
	mutable std::vector<std::int32_t> casts; // by type index
	int lateOrder = static_cast<int>(LateStep::Default);
	// Which steps the class replaces.
	bool hasStart = false, hasFrame = false, hasLateFrame = false, hasPhysicsStep = false;
};

// Makes classes known to content files by their names. Each folder has one list:
//   void RegisterWorld() { RegisterClasses<BeehiveEntity, SunEntity>(); }
void RegisterClass(const ClassType &type);
template <class... T> void RegisterClasses()
{
	(RegisterClass(TypeOf<T>()), ...);
}

}
