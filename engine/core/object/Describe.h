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
#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"

// For sources that describe their classes. A class that appears in content files, a component, an asset or a plain
// record, says once what it consists of:
//
//   void BeehiveEntity::Describe(ClassInfo<BeehiveEntity> &c)
//   {
//       c.Base<BaseGameEntity>();
//       c.Field("maxCombs", &BeehiveEntity::maxCombs); // the default is the member's own
//       c.Field("drip", &BeehiveEntity::drip);         // Ref<ParticleSource>: an object of the file, or a template
//       c.Field("comb", &BeehiveEntity::comb);         // BaseItem *: an asset
//       c.Event("onEmptied", &BeehiveEntity::onEmptied);
//       c.Operation("Empty", &BeehiveEntity::Empty);   // no argument, or one
//   }
//
// Members may be flags, numbers, texts, vectors, colours, scoped enumerations (named as in the code; flags as a list),
// records, references, assets, and std::vector, std::array, std::optional or std::map<std::string, ...> of these.
// Other types join with a specialisation of ValueTraits.
namespace Talvaro
{

class SceneObject;

// Where a value is being loaded: knows the file and finds what the texts in it name.
class Loader
{
public:
	virtual ~Loader() = default;
	// A mistake at this place of the file. Loading goes on.
	virtual void Problem(const Json &at, const std::string &message) = 0;
	// Done when all objects of the file exist.
	virtual void Later(std::function<void()> work) = 0;

	virtual Object *FindAsset(const Json &at, const ClassType &type) = 0;
	// An object or component as a reference text names it. `matches` picks the component; none takes the object itself.
	virtual Object *FindTarget(const Json &at, const std::function<bool(Object &)> &matches,
							   std::string_view wanted) = 0;
	struct Binding
	{
		Object *target = nullptr;
		const OperationType *operation = nullptr;
		std::shared_ptr<const void> constant;
	};
	virtual Binding FindBinding(const Json &at) = 0;
	// Members of a described class or record into an object of it.
	void LoadFields(void *target, const ClassType &type, const Json &json);
	void LoadMember(void *target, const FieldType &field, const Json &json);
	void WrongKind(const Json &at, std::string_view wanted); // "a text where a number belongs"

protected:
	// A member of a component or asset, or of a record in it, is about to be loaded, perhaps not for the first time:
	// what it left for later goes.
	virtual void BeginMember(const void *member) = 0;

private:
	int depth = 0;
};

// Finds the copies of what is copied together.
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

	// Without a place in a scene yet, and without any step.
	static SceneObject &Copy(const SceneObject &original);
	static void Place(SceneObject &copy, const Placement &placement);
	static Component &CopyAt(const Component &original, const Placement &placement);

private:
	static SceneObject &MakeTree(const SceneObject &from);
	static void CopyTree(const SceneObject &from);
	static void Forget(const SceneObject &from);
};

namespace Detail
{
template <class T>
concept Described = std::is_class_v<T> && requires(ClassInfo<T> &info) { T::Describe(info); };
}

// What can be done with a member whose type is known only at run time.
class ValueType
{
public:
	virtual ~ValueType() = default;
	virtual std::string Name() const = 0; // "number", "list of texts"
	virtual void Load(void *value, const Json &json, Loader &loader) const = 0;
	virtual void Copy(void *to, const void *from) const = 0; // references are remapped
	virtual std::string Print(const void *value) const = 0;
	std::shared_ptr<void> Make() const; // a default-constructed value

	std::size_t typeIndex = 0; // Detail::typeIndex of the value
	bool isRecord = false;     // consists of described members, each of which can be loaded alone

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

	template <class M, class U> void Field(const char *name, M U::*member)
	{
		type.AddField(name, ValueTypeOf<M>(), OffsetOf(static_cast<M T::*>(member)));
	}
	// The member that a content file may give in place of the whole component or record.
	template <class M, class U> void MainField(const char *name, M U::*member)
	{
		Field(name, member);
		type.MarkLastFieldAsMain();
	}
	template <class U, class... Args> void Event(const char *name, Talvaro::Event<Args...> U::*event)
	{
		Field(name, event);
	}

	template <class U, class R> void Operation(const char *name, R (U::*method)())
	{
		AddOperation(name, method, nullptr,
					 [](Object &target, const OperationType &self, const void *)
					 { (static_cast<T &>(target).*Method<R (U::*)()>(self))(); });
	}
	template <class U, class R, class A> void Operation(const char *name, R (U::*method)(A))
	{
		using Argument = std::remove_cvref_t<A>;
		AddOperation(
			name, method, &ValueTypeOf<Argument>(),
			[](Object &target, const OperationType &self, const void *argument)
			{ (static_cast<T &>(target).*Method<R (U::*)(A)>(self))(*static_cast<const Argument *>(argument)); });
	}

	void LateOrder(LateStep step) { type.lateOrder = static_cast<int>(step); }

private:
	static std::ptrdiff_t OffsetOf(auto member)
	{
		std::ptrdiff_t offset; // a pointer to a data member is its distance from the start of T
		static_assert(sizeof member == sizeof offset);
		std::memcpy(&offset, &member, sizeof offset);
		if constexpr (std::is_base_of_v<Object, T>)
		{
			T *somewhere = reinterpret_cast<T *>(std::uintptr_t{1} << 20);
			offset -= reinterpret_cast<char *>(static_cast<Object *>(somewhere)) - reinterpret_cast<char *>(somewhere);
		}
		return offset;
	}

	template <class M> static M Method(const OperationType &self)
	{
		M method;
		std::memcpy(&method, self.method, sizeof method);
		return method;
	}

	template <class M>
	void AddOperation(const char *name, M method, const ValueType *argument,
					  void (*call)(Object &, const OperationType &, const void *))
	{
		OperationType operation{name, argument, call, {}};
		static_assert(sizeof method <= sizeof operation.method);
		std::memcpy(operation.method, &method, sizeof method);
		type.AddOperation(operation);
	}

	ClassType &type;
};

namespace Detail
{
// Finds out which steps a class replaces: the name then belongs to another class than Component.
template <class T> struct Steps : T
{
	static constexpr bool start = !std::is_same_v<decltype(&Steps::OnStart), void (Component::*)()>;
	static constexpr bool frame = !std::is_same_v<decltype(&Steps::OnFrame), void (Component::*)()>;
	static constexpr bool late = !std::is_same_v<decltype(&Steps::OnLateFrame), void (Component::*)()>;
	static constexpr bool physics = !std::is_same_v<decltype(&Steps::OnPhysicsStep), void (Component::*)()>;
};
}

// Not inlined: sources that include only ClassType.h call the one that stands where the class is registered.
template <class T> [[gnu::noinline]] const ClassType &TypeOf()
{
	static const ClassType &type = []() -> const ClassType &
	{
		static ClassType made;
		made.name = Detail::TypeName<T>();
		if constexpr (std::is_base_of_v<Object, T> && !std::is_abstract_v<T> && std::is_default_constructible_v<T>)
			made.create = []() -> Object * { return new T; };
		if constexpr (std::is_base_of_v<Component, T>)
		{
			made.hasStart = Detail::Steps<T>::start;
			made.hasFrame = Detail::Steps<T>::frame;
			made.hasLateFrame = Detail::Steps<T>::late;
			made.hasPhysicsStep = Detail::Steps<T>::physics;
		}
		ClassInfo<T> info(made);
		T::Describe(info);
		return made;
	}();
	return type;
}

}

#include "engine/core/content/ValueTraits.inl"
