#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class ClassType;
class ValueType;
template <class T> class ClassInfo;

// The reflection data of T, built from T::Describe on first use. Only the source that registers T needs Describe.h.
template <class T> const ClassType &TypeOf();

namespace Detail
{
std::size_t NextTypeIndex();
template <class T> inline const std::size_t typeIndex = NextTypeIndex();

// The name of T without its namespace, taken from __PRETTY_FUNCTION__.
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

// A reflected field of a class or struct.
struct FieldInfo
{
	std::string name;
	const ValueType *type = nullptr;
	std::ptrdiff_t offset = 0; // in bytes, from the Object base or the start of the struct
	bool isMain = false;       // content may give this value as shorthand for the whole component or struct
};

// A reflected method that content files can bind to events.
struct MethodInfo
{
	std::string name;
	const ValueType *argument = nullptr; // null if it takes no argument
	void (*call)(Object &target, const MethodInfo &self, const void *argument) = nullptr;
	alignas(std::max_align_t) unsigned char method[16] = {}; // type-erased member function pointer
};

// Execution order of a class within the late update.
enum class LateUpdateOrder
{
	Seats, // and whatever else entities are placed on
	Entities,
	Default,
	Cameras, // cameras and anything else that follows other objects
};

// Reflection data of a class, built once per process from its Describe function.
class ClassType
{
public:
	const std::string &Name() const { return name; }
	const ClassType *Base() const { return base; }
	bool IsAbstract() const { return create == nullptr; }
	bool Is(const ClassType &other) const; // true also for subclasses

	// Creates a default-constructed instance. The class must not be abstract.
	Object *Make() const
	{
		Object *object = create();
		object->type = this;
		return object;
	}

	// A dynamic_cast that caches the pointer offset per target type. `object` must be exactly of this class.
	template <class T> T *Cast(Object *object) const
	{
		const std::size_t index = Detail::typeIndex<T>;
		if (index < castOffsets.size() && castOffsets[index] != castUnknown)
			return castOffsets[index] == castFails
					   ? nullptr
					   : reinterpret_cast<T *>(reinterpret_cast<char *>(object) + castOffsets[index]);
		T *found = dynamic_cast<T *>(object);
		CacheCast(index, found ? reinterpret_cast<char *>(found) - reinterpret_cast<char *>(object) : castFails);
		return found;
	}

	// The callbacks of a class above Component that this one overrides, as bit flags of that class: what the static
	// template FindOverrides<T>(), which it declares, returns for this class.
	unsigned Overrides() const { return overrides; }

	// Inherited entries come first.
	const std::vector<FieldInfo> &Fields() const { return fields; }
	const FieldInfo *Field(std::string_view fieldName) const;
	const std::vector<MethodInfo> &Methods() const { return methods; }
	const MethodInfo *Method(std::string_view methodName) const;

	// The registered classes, by name.
	static const ClassType *Find(std::string_view name);
	static std::vector<const ClassType *> All();

private:
	template <class T> friend class ClassInfo;
	template <class T> friend const ClassType &TypeOf();
	friend class UpdateScheduler;
	friend void RegisterClass(const ClassType &type);

	static constexpr std::int32_t castUnknown = std::numeric_limits<std::int32_t>::min();
	static constexpr std::int32_t castFails = castUnknown + 1;

	// The part of ClassInfo that does not depend on the class, compiled once.
	void Inherit(const ClassType &baseType);
	struct Member
	{
		const ValueType &(*valueType)();
		std::ptrdiff_t offset;
	};
	void AddFields(std::string_view signature, std::span<const Member> members); // the signature holds the names
	void AddField(std::string_view fieldName, const Member &member);
	void MarkLastFieldAsMain();
	void AddMethod(const MethodInfo &methodInfo); // replaces one of the same name

	void CacheCast(std::size_t index, std::ptrdiff_t offset) const;

	std::string name;
	const ClassType *base = nullptr;
	Object *(*create)() = nullptr; // null for abstract classes and plain structs
	std::vector<FieldInfo> fields;
	std::vector<MethodInfo> methods;
	mutable std::vector<std::int32_t> castOffsets; // by type index
	int lateUpdateOrder = static_cast<int>(LateUpdateOrder::Default);
	// Which update callbacks the class overrides.
	bool hasStart = false, hasUpdate = false, hasLateUpdate = false, hasPhysicsStep = false;
	unsigned overrides = 0;
};

// Registers classes so that content files can name them. Each folder has one list:
//   void RegisterWorld() { RegisterClasses<BeehiveEntity, SunEntity>(); }
void RegisterClass(const ClassType &type);
template <class... T> void RegisterClasses()
{
	(RegisterClass(TypeOf<T>()), ...);
}

}
