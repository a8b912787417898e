#include "core/language/TipsData.h"

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

void TipsData::Describe(ClassInfo<TipsData> &c)
{
	c.Base<Asset>();
	c.Fields<&TipsData::tipKor, &TipsData::tipEng>();
}

bool TipsData::AddTipsData(std::string_view sheet)
{
	const auto fail = [&](const std::string &reason)
	{
		LogWarning("[TipsData] {}: {} has no tips", reason, Name());
		tipKor.clear();
		tipEng.clear();
		return false;
	};
	const std::vector<std::string> lines = Split(sheet, '\n');
	if (lines.size() < 2)
		return fail("The sheet has fewer than two lines");
	tipKor.clear();
	tipEng.clear();
	for (std::size_t i = 1; i + 1 < lines.size(); ++i)
	{
		const std::vector<std::string> fields = Split(lines[i], ',');
		if (fields.size() < 3)
			return fail(fmt::format("Line {} of the sheet has fewer than three fields", i + 1));
		tipKor.push_back(fields[1]);
		tipEng.push_back(fields[2]);
	}
	return true;
}

}
