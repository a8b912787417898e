#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

// The tips of the loading overlay and the tutorial, as two parallel lists.
class TipsData : public Asset
{
public:
	static void Describe(ClassInfo<TipsData> &c);

	std::vector<std::string> tipKor, tipEng;

	// Authoring: replaces the tips by those of a sheet with the lines "id,Korean,English". The first and the last line
	// are skipped; fields are neither trimmed nor unquoted. Returns false, with no tips left, for a malformed sheet.
	bool AddTipsData(std::string_view sheet);
};

}
