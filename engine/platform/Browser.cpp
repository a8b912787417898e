#include "engine/platform/Browser.h"

#include <algorithm>

#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Processes.h"

namespace Talvaro
{

bool IsWebAddress(const std::string &address)
{
	const std::string start = ToLower(address.substr(0, 8));
	return (start.starts_with("http://") || start == "https://") &&
		   std::all_of(address.begin(), address.end(), [](unsigned char c) { return c > ' ' && c != 127; });
}

void Browser::Open(const std::string &address)
{
	if (!IsWebAddress(address))
		LogWarning("[Browser] \"{}\" is no web address: nothing is shown", address);
	else if (opener)
		opener(address);
	else if (!StartAlone({"xdg-open", address}))
		LogWarning("[Browser] No program opens web pages here: {} is not shown", address);
}

}
