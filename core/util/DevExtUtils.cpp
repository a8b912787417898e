#include "core/util/DevExtUtils.h"

#include "engine/core/text/Log.h"

namespace Talvaro::Detail
{

void ReportExtensionError(const char *host, const char *name)
{
	try
	{
		throw;
	}
	catch (const std::exception &error)
	{
		LogError("[DevExt] {} - {}: {}; the extensions after it are left out", host, name, error.what());
	}
	catch (...)
	{
		LogError("[DevExt] {} - {}: unknown error; the extensions after it are left out", host, name);
	}
}

}
