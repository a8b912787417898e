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

std::shared_ptr<const void> CopyConstant(const OperationType &operation, const std::shared_ptr<const void> &constant)
{
	if (!constant)
		return nullptr;
	const auto copy = operation.argument->Make(); // a reference in it may point into what is being copied
	operation.argument->Copy(copy.get(), constant.get());
	return copy;
}

void CallOperation(Object &target, const OperationType &operation, const void *constant, const void *argument,
				   std::size_t argumentType)
{
	if (!operation.argument)
		operation.call(target, operation, nullptr);
	else if (constant)
		operation.call(target, operation, constant);
	else if (argument && operation.argument->typeIndex == argumentType)
		operation.call(target, operation, argument);
	else
		LogWarning("[Event] {} needs a value that this event does not give: it is not called", operation.name);
}

}
