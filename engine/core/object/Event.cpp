#include "engine/core/object/Event.h"

#include <exception>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro::Detail
{

void ReportCallbackError(const Object *object)
{
	const std::string who = object ? object->DisplayName() : std::string("no object");
	try
	{
		throw;
	}
	catch (const std::exception &error)
	{
		LogError("[Event] A callback of {} failed: {}", who, error.what());
	}
	catch (...)
	{
		LogError("[Event] A callback of {} failed", who);
	}
}

void CallGuarded(const Object *object, const std::function<void()> &call)
{
	try
	{
		call();
	}
	catch (...)
	{
		ReportCallbackError(object);
	}
}

std::shared_ptr<const void> CopyConstant(const MethodInfo &methodInfo, const std::shared_ptr<const void> &constant)
{
	if (!constant)
		return nullptr;
	const auto copy = methodInfo.argument->Make(); // deep copy: it may hold a reference that needs remapping
	methodInfo.argument->Copy(copy.get(), constant.get());
	return copy;
}

void CallMethod(Object &target, const MethodInfo &methodInfo, const void *constant, const void *argument,
				std::size_t argumentType)
{
	if (!methodInfo.argument)
		methodInfo.call(target, methodInfo, nullptr);
	else if (constant)
		methodInfo.call(target, methodInfo, constant);
	else if (argument && methodInfo.argument->typeIndex == argumentType)
		methodInfo.call(target, methodInfo, argument);
	else
		LogWarning("[Event] {} needs an argument that this event does not provide: not called", methodInfo.name);
}

}
