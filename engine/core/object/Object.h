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

// An entry in the process-wide table that a Ref checks to see whether its object is alive. Slots are reused; identities
// are not, so they serve as the generation.
struct RefSlot
{
	std::uint64_t identity = 0;
};

// Base class of everything that a Ref can point to: scene objects, components and assets.
class Object
{
public:
	Object();
	virtual ~Object();
	Object(const Object &) = delete;
	Object &operator=(const Object &) = delete;

	// Unique within the process and never 0.
	std::uint64_t Identity() const { return identity; }

	// True as soon as destruction is requested, although the memory may stay valid until the end of the frame.
	bool IsDestroyed() const { return slot == nullptr; }

	// Human-readable name for logs and messages.
	virtual std::string DisplayName() const { return {}; }

	// The reflection data of this object's class.
	const ClassType &Type() const { return *type; }

protected:
	// Makes every Ref to this object read as null.
	void InvalidateReferences();

private:
	template <class T> friend class Ref;
	friend class ClassType;
	friend class SceneObject;
	friend class ObjectCopier;

	RefSlot *slot;
	std::uint64_t identity;
	const ClassType *type = nullptr;
	Object *copy = nullptr; // the clone, set only during Instantiate
};

// A weak reference (generational handle) that reads as null as soon as its object's destruction is requested. An
// expired Ref keeps its ordering and hash, so it is safe as a map key. Cheap to copy. T may be an Object subclass or an
// interface, and may be incomplete where the Ref is only declared as a member.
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
		slot = object->slot ? object->slot : &nullSlot;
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

	// 0 for a null reference. Unchanged when the object is destroyed.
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

	static inline RefSlot nullSlot{~std::uint64_t{0}};

	T *pointer = nullptr;
	const RefSlot *slot = &nullSlot;
	std::uint64_t identity = 0;
};

}

template <class T> struct std::hash<Talvaro::Ref<T>>
{
	std::size_t operator()(const Talvaro::Ref<T> &ref) const { return std::hash<std::uint64_t>()(ref.Identity()); }
};
