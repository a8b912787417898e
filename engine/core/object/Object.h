#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>

namespace Talvaro
{

class ClassType;
class Object;

// One place in the process-wide table through which references find out whether their object still lives.
// Places are used again, identity numbers never.
struct RefSlot
{
	std::uint64_t identity = 0;
};

// What references can point to: scene objects, components and assets.
class Object
{
public:
	Object();
	virtual ~Object();
	Object(const Object &) = delete;
	Object &operator=(const Object &) = delete;

	// Never given twice in a process, 0 for nothing.
	std::uint64_t Identity() const { return identity; }

	// True from the call that destroys the object on, although it may stand until the end of the frame.
	bool IsDestroyed() const { return slot == nullptr; }

	// Name for people: in logs and messages.
	virtual std::string DisplayName() const { return {}; }

	// The described class of this object.
	const ClassType &Type() const { return *type; }

protected:
	// From here on all references to this object read as none.
	void EndReferences();

private:
	template <class T> friend class Ref;
	friend class ClassType;
	friend class SceneObject;
	friend class ObjectCopier;

	RefSlot *slot;
	std::uint64_t identity;
	const ClassType *type = nullptr;
	Object *copy = nullptr; // while its template is being copied
};

// A checked reference: reads as none as soon as its object is destroyed, from the destroying call on.
// A dead one still compares and hashes as before, so that maps keyed by it stay whole. Copies are cheap.
// T may be a class of objects or an interface, and may be incomplete where the reference is only a member.
template <class T> class Ref
{
public:
	constexpr Ref() = default;
	constexpr Ref(std::nullptr_t) {}

	template <class U>
		requires std::is_convertible_v<U *, T *>
	Ref(U *target)
	{
		if (!target)
			return;
		const Object *object;
		if constexpr (std::is_base_of_v<Object, U>)
			object = target;
		else
			object = dynamic_cast<const Object *>(target);
		if (!object)
			return;
		pointer = target;
		identity = object->identity;
		slot = object->slot ? object->slot : &none;
	}

	template <class U>
		requires(std::is_convertible_v<U *, T *> && !std::is_same_v<U, T>)
	Ref(const Ref<U> &other) : pointer(other.pointer), slot(other.slot), identity(other.identity)
	{
	}

	T *Get() const { return slot->identity == identity ? pointer : nullptr; }
	T *operator->() const { return Get(); }
	T &operator*() const { return *Get(); }
	operator T *() const { return Get(); }
	explicit operator bool() const { return Get() != nullptr; }

	// 0 when it never pointed to anything; stays after the object's end.
	std::uint64_t Identity() const { return identity; }

	friend bool operator==(const Ref &a, const Ref &b) { return a.identity == b.identity; }
	friend auto operator<=>(const Ref &a, const Ref &b) { return a.identity <=> b.identity; }
	friend bool operator==(const Ref &a, std::nullptr_t) { return a.Get() == nullptr; }
	template <class U>
		requires std::is_convertible_v<U *, const T *> || std::is_convertible_v<const T *, const U *>
	friend bool operator==(const Ref &a, U *b)
	{
		return a.Get() == b;
	}

private:
	template <class U> friend class Ref;

	static inline RefSlot none{~std::uint64_t{0}};

	T *pointer = nullptr;
	const RefSlot *slot = &none;
	std::uint64_t identity = 0;
};

}

template <class T> struct std::hash<Talvaro::Ref<T>>
{
	std::size_t operator()(const Talvaro::Ref<T> &ref) const { return std::hash<std::uint64_t>()(ref.Identity()); }
};
