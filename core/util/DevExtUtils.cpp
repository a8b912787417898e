/*
 * Logs the exception that stopped a hook's extensions.
 */
#include "core/util/DevExtUtils.h"

#include "engine/core/text/Log.h"

namespace Talvaro::Detail
{

void ReportExtensionError(const char *host, const char *name)
{
	try
	{
		// Rethrows the caller's exception to recover its type; with none in flight, this calls
		// std::terminate.
		throw;
	}
	catch (const std::exception &error)
	{
		LogError("[DevExt] {} - {}: {}; the remaining extensions are skipped", host, name, error.what());
	}
	catch (...)
	{
		LogError("[DevExt] {} - {}: unknown error; the remaining extensions are skipped", host, name);
	}
}

}
