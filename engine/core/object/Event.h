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
// A member function as plain bytes, so that equal ones can be found again.
struct MethodKey
{
	unsigned char bytes[16] = {};
	bool operator==(const MethodKey &) const = default;
};

// Runs one listener; what it throws is logged with its object's name and ends that listener only.
void CallGuarded(const Object *object, const std::function<void()> &call);
void ReportCallbackError(const Object *object); // inside a catch block
std::shared_ptr<const void> CopyConstant(const OperationType &operation, const std::shared_ptr<const void> &constant);
void CallOperation(Object &target, const OperationType &operation, const void *constant, const void *argument,
				   std::size_t argumentType);
}

// A list of listeners, called in the order in which they were added. Listeners may add and remove listeners, raise the
// same event again or destroy anything while it runs: each raise goes over the listeners it began with. A listener
// whose object is gone is skipped.
template <class... Args> class Event
{
public:
	// The listener is known by object and operation: removing it needs no handle. Virtual operations stay virtual.
	template <class T, class U, class... Params>
		requires std::is_base_of_v<U, T>
	void Add(T *object, void (U::*method)(Params...))
	{
		Edit().push_back(
			{.object = object,
			 .method = Key(method),
			 .call = [target = static_cast<U *>(object), method](Args... args) { CallWith(target, method, args...); }});
	}

	// Removes all equal listeners.
	template <class T, class U, class... Params> void Remove(T *object, void (U::*method)(Params...))
	{
		const auto key = Key(method);
		const std::uint64_t identity = static_cast<const Object *>(object)->Identity();
		std::erase_if(Edit(), [&](const Listener &listener)
					  { return listener.object.Identity() == identity && listener.method == key; });
	}

	// A listener that ends with `owner`. Without an owner it lives as long as the event.
	void Add(Object *owner, std::function<void(Args...)> call)
	{
		Edit().push_back({.object = owner, .hasObject = owner != nullptr, .call = std::move(call)});
	}
	// Removes all listeners that were added for this object, however they are called.
	void RemoveAll(const Object *owner)
	{
		std::erase_if(Edit(),
					  [&](const Listener &listener) { return listener.object.Identity() == owner->Identity(); });
	}

	// Those that a content file bound stay.
	void RemoveRuntimeListeners()
	{
		std::erase_if(Edit(), [](const Listener &listener) { return !listener.operation; });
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
				if (listener.operation)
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

	// What a content file binds: an operation by its description, with a constant or the event's first argument.
	void Bind(Object *target, const OperationType &operation, std::shared_ptr<const void> constant)
	{
		Edit().push_back({.object = target, .operation = &operation, .constant = std::move(constant)});
	}
	// For copies of templates: calls `remap` on the object of each bound listener.
	template <class F> void CopyBound(const Event &from, F &&remap)
	{
		if (from.IsEmpty())
			return;
		for (const Listener &listener : *from.listeners)
			if (listener.operation)
				Bind(remap(static_cast<Object *>(listener.object)), *listener.operation,
					 Detail::CopyConstant(*listener.operation, listener.constant));
	}

private:
	struct Listener
	{
		Ref<Object> object;
		bool hasObject = true;
		Detail::MethodKey method;
		std::function<void(Args...)> call;
		const OperationType *operation = nullptr;
		std::shared_ptr<const void> constant;
	};

	template <class M> static Detail::MethodKey Key(M method)
	{
		static_assert(sizeof method <= sizeof(Detail::MethodKey));
		Detail::MethodKey key;
		std::memcpy(key.bytes, &method, sizeof method);
		return key;
	}

	// A listener may take fewer arguments than the event gives.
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
			Detail::CallOperation(object, *listener.operation, listener.constant.get(), nullptr, 0);
		else
			[&]<class First, class... Rest>(const First &first, const Rest &...)
			{
				Detail::CallOperation(object, *listener.operation, listener.constant.get(), &first,
									  Detail::typeIndex<std::remove_cvref_t<First>>);
			}(args...);
	}

	std::vector<Listener> &Edit()
	{
		if (!listeners)
			listeners = std::make_shared<std::vector<Listener>>();
		else if (listeners.use_count() > 1) // being raised
			listeners = std::make_shared<std::vector<Listener>>(*listeners);
		return *listeners;
	}

	std::shared_ptr<std::vector<Listener>> listeners;
};

}
