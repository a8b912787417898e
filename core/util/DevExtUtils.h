#pragma once

#include <exception>
#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

// Points at which extensions join an operation of the game without a change to its class. The class declares the point:
//
//   static inline DevExtHook<BeehiveEntity> onEmptiedHook{"BeehiveEntity", "Emptied"};
//
// runs it at the end of the operation (onEmptiedHook(*this)), and an extension joins it at start-up:
//
//   BeehiveEntity::onEmptiedHook.Add([](BeehiveEntity &hive) { LogInfo("no honey left"); });
//
// Extensions run in the order in which they were added. One that throws is logged and ends that run only; the operation
// goes on. All are added before the first thread starts: afterwards the points are read from any thread.
namespace Talvaro
{

namespace Detail
{
void ReportExtensionError(const char *host, const char *name); // inside a catch block
}

// Host: what the operation works on; void for operations without an object.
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
			for (const Method &method : methods)
				method(args...);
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

template <class Host, class... Args> class DevExtHook : public DevExtHook<void, Host &, Args...>
{
	using Base = DevExtHook<void, Host &, Args...>;

public:
	using Base::Base;

	// For hosts of a derived class only.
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

// Passes a value through its extensions, each of which returns the next one. Plain functions, since it stands in sums.
template <class Value, class... Args> class DevExtChain
{
public:
	using Method = Value (*)(const Value &, Args...);

	constexpr DevExtChain(const char *host, const char *name) : host(host), name(name) {}

	void Add(Method method) { methods.push_back(method); }

	// After a failure: the value as it was before the failing extension.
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
