#include "core/game/BaseGameData.h"

#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

void BaseGameData::Describe(ClassInfo<BaseGameData> &c)
{
	c.Base<Asset>();
	c.Fields<&BaseGameData::title, &BaseGameData::titles, &BaseGameData::description, &BaseGameData::descriptions,
			 &BaseGameData::category, &BaseGameData::icon>();
}

std::string BaseGameData::Title() const
{
	return Language::GetText(titles, title);
}

std::string BaseGameData::Description() const
{
	return Language::GetText(descriptions, description);
}

int BaseGameData::DataId() const
{
	return MakeDataId(Id());
}

int BaseGameData::MakeDataId(std::string_view id)
{
	return GenericUtils::GenerateHashId(id);
}

}
