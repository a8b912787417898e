#pragma once

#include <exception>
#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

// Hooks through which extensions add to an operation without changing its class. The class declares the hook:
//
//   static inline DevExtHook<BeehiveEntity> onEmptiedHook{"BeehiveEntity", "Emptied"};
//
// It invokes the hook at the end of the operation (onEmptiedHook(*this)). An extension subscribes at startup:
//
//   BeehiveEntity::onEmptiedHook.Add([](BeehiveEntity &hive) { LogInfo("no honey left"); });
//
// Extensions run in subscription order. An exception is logged and skips the remaining extensions; the operation
// continues. Subscribe before any thread starts: hooks are invoked from any thread, without locking.
namespace Talvaro
{

namespace Detail
{
void ReportExtensionError(const char *host, const char *name); // call only inside a catch block
}

// `Host` is the object that the operation works on, or void for a static operation.
template <class Host, class... Args> class DevExtHook;

template <class... Args> class DevExtHook<void, Args...>
{
public:
	using Method = std::function<void(Args...)>;

	constexpr DevExtHook(const char *host, const char *name) : host(host), name(name) {}

	void Add(Method method) { methods.push_back(std::move(method)); }

	void operator()(Args... args) const
	{
		if (methods.empty())
			return;
		try
		{
			InvokeUnguarded(args...);
		}
		catch (...)
		{
			Detail::ReportExtensionError(host, name);
		}
	}

	// Lets an exception through, for operations that must not succeed without their extensions.
	void InvokeUnguarded(Args... args) const
	{
		for (const Method &method : methods)
			method(args...);
	}

private:
	const char *host;
	const char *name;
	std::vector<Method> methods;
};

template <class Host, class... Args> class DevExtHook : public DevExtHook<void, Host &, Args...>
{
	using Base = DevExtHook<void, Host &, Args...>;

public:
	using Base::Base;

	// Adds an extension that runs only for hosts of the derived class T.
	template <class T> void AddFor(std::function<void(T &, Args...)> method)
	{
		Base::Add(
			[method = std::move(method)](Host &object, Args... args)
			{
				if (T *match = dynamic_cast<T *>(&object))
					method(*match, args...);
			});
	}
};

// Folds a value through its extensions. Takes plain function pointers, because it is called in stat arithmetic.
template <class Value, class... Args> class DevExtChain
{
public:
	using Method = Value (*)(const Value &, Args...);

	constexpr DevExtChain(const char *host, const char *name) : host(host), name(name) {}

	void Add(Method method) { methods.push_back(method); }

	// If an extension throws, `value` keeps the result of the previous one.
	void operator()(Value &value, Args... args) const
	{
		if (methods.empty())
			return;
		try
		{
			for (const Method method : methods)
				value = method(value, args...);
		}
		catch (...)
		{
			Detail::ReportExtensionError(host, name);
		}
	}

private:
	const char *host;
	const char *name;
	std::vector<Method> methods;
};

}
