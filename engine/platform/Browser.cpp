#include "engine/platform/Browser.h"

#include <algorithm>

#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Processes.h"

namespace Talvaro
{

bool IsHttpUrl(const std::string &url)
{
	const std::string start = ToLower(url.substr(0, 8));
	return (start.starts_with("http://") || start == "https://") &&
		   std::all_of(url.begin(), url.end(), [](unsigned char c) { return c > ' ' && c != 127; });
}

void Browser::Open(const std::string &url)
{
	if (!IsHttpUrl(url))
		LogWarning("[Browser] \"{}\" is not an HTTP URL: not opened", url);
	else if (opener)
		opener(url);
	else if (!StartDetached({"xdg-open", url}))
		LogWarning("[Browser] Can't start xdg-open: {} is not opened", url);
}

}
