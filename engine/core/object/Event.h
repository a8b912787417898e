#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

#include "engine/core/object/ClassType.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

namespace Detail
{
// The bytes of a member function pointer, used to compare listeners.
struct MethodKey
{
	unsigned char bytes[16] = {};
	bool operator==(const MethodKey &) const = default;
};

// Invokes a callback. An exception is logged with the object's name and not propagated.
void CallGuarded(const Object *object, const std::function<void()> &call);
void ReportCallbackError(const Object *object); // call inside a catch block
std::shared_ptr<const void> CopyConstant(const MethodInfo &methodInfo, const std::shared_ptr<const void> &constant);
void CallMethod(Object &target, const MethodInfo &methodInfo, const void *constant, const void *argument,
				std::size_t argumentType);
}

// A multicast event. Listeners are called in the order in which they were added. The list is copy-on-write, so a
// listener may add or remove listeners, raise the event again or destroy anything: each raise iterates over a snapshot.
// Listeners whose object has been destroyed are skipped.
template <class... Args> class Event
{
public:
	// The listener is identified by object and method, so Remove needs no handle. Virtual methods dispatch virtually.
	template <class T, class U, class... Params>
		requires std::is_base_of_v<U, T>
	void Add(T *object, void (U::*method)(Params...))
	{
		MutableListeners().push_back(
			{.object = object,
			 .method = Key(method),
			 .call = [target = static_cast<U *>(object), method](Args... args) { CallWith(target, method, args...); }});
	}

	// Removes every listener with this object and method.
	template <class T, class U, class... Params> void Remove(T *object, void (U::*method)(Params...))
	{
		const auto key = Key(method);
		const std::uint64_t identity = static_cast<const Object *>(object)->Identity();
		std::erase_if(MutableListeners(), [&](const Listener &listener)
					  { return listener.object.Identity() == identity && listener.method == key; });
	}

	// Adds a callback that expires with `owner`. With a null owner it lives as long as the event.
	void Add(Object *owner, std::function<void(Args...)> call)
	{
		MutableListeners().push_back({.object = owner, .hasObject = owner != nullptr, .call = std::move(call)});
	}
	// Removes every listener of this object, methods and callbacks alike.
	void RemoveAll(const Object *owner)
	{
		std::erase_if(MutableListeners(),
					  [&](const Listener &listener) { return listener.object.Identity() == owner->Identity(); });
	}

	// Keeps the listeners bound by content files.
	void RemoveRuntimeListeners()
	{
		std::erase_if(MutableListeners(), [](const Listener &listener) { return !listener.methodInfo; });
	}
	void Clear() { listeners = nullptr; }
	bool IsEmpty() const { return !listeners || listeners->empty(); }

	void operator()(Args... args) const
	{
		if (IsEmpty())
			return;
		const auto snapshot = listeners;
		for (const Listener &listener : *snapshot)
		{
			Object *object = listener.object;
			if (listener.hasObject && !object)
				continue;
			try
			{
				if (listener.methodInfo)
					CallBound(*object, listener, args...);
				else
					listener.call(args...);
			}
			catch (...)
			{
				Detail::ReportCallbackError(object);
			}
		}
	}

	// Adds a content binding: a reflected method, called with the constant or else with the event's first argument.
	void Bind(Object *target, const MethodInfo &methodInfo, std::shared_ptr<const void> constant)
	{
		MutableListeners().push_back({.object = target, .methodInfo = &methodInfo, .constant = std::move(constant)});
	}
	// Copies the content bindings when a template is instantiated, passing each target through `remap`.
	template <class F> void CopyBound(const Event &from, F &&remap)
	{
		if (from.IsEmpty())
			return;
		for (const Listener &listener : *from.listeners)
			if (listener.methodInfo)
				Bind(remap(static_cast<Object *>(listener.object)), *listener.methodInfo,
					 Detail::CopyConstant(*listener.methodInfo, listener.constant));
	}

private:
	struct Listener
	{
		Ref<Object> object;
		bool hasObject = true;
		Detail::MethodKey method;
		std::function<void(Args...)> call;
		const MethodInfo *methodInfo = nullptr;
		std::shared_ptr<const void> constant;
	};

	template <class M> static Detail::MethodKey Key(M method)
	{
		static_assert(sizeof method <= sizeof(Detail::MethodKey));
		Detail::MethodKey key;
		std::memcpy(key.bytes, &method, sizeof method);
		return key;
	}

	// A listener may ignore the event's arguments.
	template <class U, class... Params> static void CallWith(U *target, void (U::*method)(Params...), Args... args)
	{
		if constexpr (sizeof...(Params) == sizeof...(Args))
			(target->*method)(args...);
		else
		{
			static_assert(sizeof...(Params) == 0, "a listener takes all of the event's arguments or none");
			(target->*method)();
		}
	}

	static void CallBound(Object &object, const Listener &listener, Args... args)
	{
		if constexpr (sizeof...(Args) == 0)
			Detail::CallMethod(object, *listener.methodInfo, listener.constant.get(), nullptr, 0);
		else
			[&]<class First, class... Rest>(const First &first, const Rest &...)
			{
				Detail::CallMethod(object, *listener.methodInfo, listener.constant.get(), &first,
								   Detail::typeIndex<std::remove_cvref_t<First>>);
			}(args...);
	}

	std::vector<Listener> &MutableListeners()
	{
		if (!listeners)
			listeners = std::make_shared<std::vector<Listener>>();
		else if (listeners.use_count() > 1) // a raise is in progress: copy on write
			listeners = std::make_shared<std::vector<Listener>>(*listeners);
		return *listeners;
	}

	std::shared_ptr<std::vector<Listener>> listeners;
};

}
