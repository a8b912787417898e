#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/Json.h"
#include "engine/core/math/Maths.h"
#include "engine/core/object/ClassType.h"
#include "engine/core/object/EnumNames.h"
#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"

// Reflection. Every component, asset or plain struct that appears in content files lists its fields once:
//
//   void BeehiveEntity::Describe(ClassInfo<BeehiveEntity> &c)
//   {
//       c.Base<BaseGameEntity>();
//       c.Fields<&BeehiveEntity::maxCombs,    // the default is the member's own
//                &BeehiveEntity::drip,        // Ref<ParticleSource>: an object of the file, or a template
//                &BeehiveEntity::comb,        // BaseItem *: an asset
//                &BeehiveEntity::onEmptied>(); // Event<>: content can bind it to methods
//       c.Methods<&BeehiveEntity::Empty>();   // no argument, or one
//   }
//
// Content uses the members' names; Field and Method give them another one.
//
// A field may be a bool, number, string, vector, colour, enum class (by enumerator name; flags as an array), described
// struct, Ref or asset pointer, or a std::vector, std::array, std::optional or std::map<std::string, ...> of these.
// Specialise ValueTraits to support another type.
namespace Talvaro
{

class SceneObject;

// The deserialisation context: reports errors against the current file and resolves references.
class Loader
{
public:
	virtual ~Loader() = default;
	// Reports an error at this JSON value. Loading continues.
	virtual void ReportProblem(const Json &at, const std::string &message) = 0;
	// Runs the callback once all objects of the file exist.
	virtual void Defer(std::function<void()> callback) = 0;

	virtual Object *FindAsset(const Json &at, const ClassType &type) = 0;
	// Resolves a reference string to the first object or component that `matches` accepts.
	virtual Object *FindTarget(const Json &at, const std::function<bool(Object &)> &matches,
							   std::string_view expected) = 0;
	struct Binding
	{
		Object *target = nullptr;
		const MethodInfo *methodInfo = nullptr;
		std::shared_ptr<const void> constant;
	};
	virtual Binding FindBinding(const Json &at) = 0;
	// Loads the reflected fields of `type` into `target`.
	void LoadFields(void *target, const ClassType &type, const Json &json);
	void LoadField(void *target, const FieldInfo &field, const Json &json);
	void ReportTypeMismatch(const Json &at, std::string_view expected); // "expected a number, found a string"

protected:
	// Called before a field is loaded. If this overrides an inherited value, the field's earlier deferred work is
	// discarded.
	virtual void BeginField(const void *member) = 0;

private:
	int depth = 0;
};

// Deep-copies object hierarchies and remaps the references inside them to the copies.
class ObjectCopier
{
public:
	template <class T> static T *Remap(T *original)
	{
		if (!original)
			return nullptr;
		const Object *object;
		if constexpr (std::is_base_of_v<Object, T>)
			object = original;
		else
			object = dynamic_cast<const Object *>(original);
		if (!object || !object->copy)
			return original;
		return reinterpret_cast<T *>(
			reinterpret_cast<char *>(original) +
			(reinterpret_cast<const char *>(object->copy) - reinterpret_cast<const char *>(object)));
	}

	// The copy is not yet attached to a scene and has received no callbacks.
	static SceneObject &Copy(const SceneObject &original);
	static void AttachCopy(SceneObject &copy, const InstantiateOptions &options);
	static Component &CopyAt(const Component &original, const InstantiateOptions &options);

private:
	static SceneObject &CloneHierarchy(const SceneObject &from);
	static void CopyHierarchyFields(const SceneObject &from);
	static void ClearCopyLinks(const SceneObject &from);
};

namespace Detail
{
template <class T>
concept Described = std::is_class_v<T> && requires(ClassInfo<T> &info) { T::Describe(info); };
}

// Type-erased operations on a reflected value.
class ValueType
{
public:
	virtual ~ValueType() = default;
	virtual std::string Name() const = 0; // for messages: "a number", "an array"
	virtual void Load(void *value, const Json &json, Loader &loader) const = 0;
	virtual void Copy(void *to, const void *from) const = 0; // references are remapped
	virtual std::string Print(const void *value) const = 0;
	std::shared_ptr<void> Make() const; // a default-constructed value

	std::size_t typeIndex = 0; // Detail::typeIndex of the value
	bool isRecord = false;     // a described struct, whose fields can be overridden one by one

private:
	// Make is built on these: a std::make_shared for every reflected type is slow to compile.
	virtual void *New() const = 0;
	virtual void Delete(void *value) const = 0;
};

// How values of a type are loaded, copied and printed; see ValueTraits.inl for the engine's own.
template <class T, class = void> struct ValueTraits;
//   static std::string Name();
//   static void Load(T &value, const Json &json, Loader &loader);
//   static void Copy(T &to, const T &from);
//   static std::string Print(const T &value);

template <class T> const ValueType &ValueTypeOf()
{
	struct Type final : ValueType
	{
		Type()
		{
			typeIndex = Detail::typeIndex<T>;
			isRecord = Detail::Described<T>;
		}
		std::string Name() const override { return ValueTraits<T>::Name(); }
		void Load(void *value, const Json &json, Loader &loader) const override
		{
			ValueTraits<T>::Load(*static_cast<T *>(value), json, loader);
		}
		void Copy(void *to, const void *from) const override
		{
			ValueTraits<T>::Copy(*static_cast<T *>(to), *static_cast<const T *>(from));
		}
		std::string Print(const void *value) const override
		{
			return ValueTraits<T>::Print(*static_cast<const T *>(value));
		}
		void *New() const override { return new T(); }
		void Delete(void *value) const override { delete static_cast<T *>(value); }
	};
	static const Type type;
	return type;
}

template <class T> class ClassInfo
{
public:
	explicit ClassInfo(ClassType &value) : type(value) {}

	template <class B> void Base() { type.Inherit(TypeOf<B>()); }

	// Pointers to data members, in the order in which tools list them.
	template <auto... Values> void Fields()
	{
		const ClassType::Member members[] = {MemberOf(Values)...};
		type.AddFields(__PRETTY_FUNCTION__, members);
	}
	// A field that content may give as shorthand for the whole component or struct.
	template <auto Member> void MainField()
	{
		Fields<Member>();
		type.MarkLastFieldAsMain();
	}
	template <auto... Values> void Methods()
	{
		const auto names = Detail::ValueNames(__PRETTY_FUNCTION__);
		auto name = names.begin();
		(Method(*name++, Values), ...);
	}

	template <class M, class U> void Field(std::string_view name, M U::*member)
	{
		type.AddField(name, MemberOf(member));
	}
	// A member of a record in the class.
	template <class M, class R, class U> void Field(std::string_view name, R U::*record, M R::*member)
	{
		type.AddField(name, {&ValueTypeOf<M>, OffsetOf(static_cast<R T::*>(record)) + ClassInfo<R>::OffsetOf(member)});
	}
	template <class U, class R> void Method(std::string_view name, R (U::*method)())
	{
		AddMethod(name, method, nullptr,
				  [](Object &target, const MethodInfo &self, const void *)
				  { (static_cast<T &>(target).*UnpackMethod<R (U::*)()>(self))(); });
	}
	template <class U, class R, class A> void Method(std::string_view name, R (U::*method)(A))
	{
		using Argument = std::remove_cvref_t<A>;
		AddMethod(
			name, method, &ValueTypeOf<Argument>(),
			[](Object &target, const MethodInfo &self, const void *argument)
			{ (static_cast<T &>(target).*UnpackMethod<R (U::*)(A)>(self))(*static_cast<const Argument *>(argument)); });
	}

	void SetLateUpdateOrder(LateUpdateOrder order) { type.lateUpdateOrder = static_cast<int>(order); }

private:
	template <class U> friend class ClassInfo;

	template <class M, class U> static ClassType::Member MemberOf(M U::*member)
	{
		return {&ValueTypeOf<M>, OffsetOf(static_cast<M T::*>(member))};
	}

	static std::ptrdiff_t OffsetOf(auto member)
	{
		std::ptrdiff_t offset; // in the Itanium ABI, a pointer to a data member is its byte offset
		static_assert(sizeof member == sizeof offset);
		std::memcpy(&offset, &member, sizeof offset);
		if constexpr (std::is_base_of_v<Object, T>)
		{
			T *dummy = reinterpret_cast<T *>(std::uintptr_t{1} << 20);
			offset -= reinterpret_cast<char *>(static_cast<Object *>(dummy)) - reinterpret_cast<char *>(dummy);
		}
		return offset;
	}

	template <class M> static M UnpackMethod(const MethodInfo &self)
	{
		M method;
		std::memcpy(&method, self.method, sizeof method);
		return method;
	}

	template <class M>
	void AddMethod(std::string_view name, M method, const ValueType *argument,
				   void (*call)(Object &, const MethodInfo &, const void *))
	{
		MethodInfo methodInfo{std::string(name), argument, call, {}};
		static_assert(sizeof method <= sizeof methodInfo.method);
		std::memcpy(methodInfo.method, &method, sizeof method);
		type.AddMethod(methodInfo);
	}

	ClassType &type;
};

namespace Detail
{
// Detects overridden callbacks: the member pointer's class is then no longer Component.
template <class T> struct OverriddenCallbacks : T
{
	static constexpr bool start = !std::is_same_v<decltype(&OverriddenCallbacks::OnStart), void (Component::*)()>;
	static constexpr bool update = !std::is_same_v<decltype(&OverriddenCallbacks::OnUpdate), void (Component::*)()>;
	static constexpr bool lateUpdate =
		!std::is_same_v<decltype(&OverriddenCallbacks::OnLateUpdate), void (Component::*)()>;
	static constexpr bool physics =
		!std::is_same_v<decltype(&OverriddenCallbacks::OnPhysicsStep), void (Component::*)()>;
};
}

// Never inlined: sources that include only ClassType.h link to the instantiation where the class is registered.
template <class T> [[gnu::noinline]] const ClassType &TypeOf()
{
	static const ClassType &type = []() -> const ClassType &
	{
		static ClassType instance;
		instance.name = Detail::TypeName<T>();
		if constexpr (std::is_base_of_v<Object, T> && !std::is_abstract_v<T> && std::is_default_constructible_v<T>)
			instance.create = []() -> Object * { return new T; };
		if constexpr (std::is_base_of_v<Component, T>)
		{
			instance.hasStart = Detail::OverriddenCallbacks<T>::start;
			instance.hasUpdate = Detail::OverriddenCallbacks<T>::update;
			instance.hasLateUpdate = Detail::OverriddenCallbacks<T>::lateUpdate;
			instance.hasPhysicsStep = Detail::OverriddenCallbacks<T>::physics;
		}
		if constexpr (requires { T::template FindOverrides<T>(); })
			instance.overrides = T::template FindOverrides<T>();
		ClassInfo<T> info(instance);
		T::Describe(info);
		return instance;
	}();
	return type;
}

}

#include "engine/core/content/ValueTraits.inl"
