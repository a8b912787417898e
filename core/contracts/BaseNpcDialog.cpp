#include "core/contracts/BaseNpcDialog.h"

#include "core/game/BaseGameData.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

void BaseNpcDialog::Describe(ClassInfo<BaseNpcDialog> &c)
{
	c.Base<Asset>();
	c.Field("title", &BaseNpcDialog::title);
	c.Field("titles", &BaseNpcDialog::titles);
	c.Field("description", &BaseNpcDialog::description);
	c.Field("descriptions", &BaseNpcDialog::descriptions);
	c.Field("icon", &BaseNpcDialog::icon);
}

int BaseNpcDialog::MakeDataId(std::string_view id)
{
	return BaseGameData::MakeDataId(id);
}

void BaseNpcDialogGraph::Describe(ClassInfo<BaseNpcDialogGraph> &c)
{
	c.Base<Asset>();
}

}
