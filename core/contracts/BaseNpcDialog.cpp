#include "core/contracts/BaseNpcDialog.h"

#include "core/game/BaseGameData.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseNpcDialog::Describe(ClassInfo<BaseNpcDialog> &c)
{
	c.Base<Asset>();
}

int BaseNpcDialog::DataId() const
{
	return BaseGameData::MakeDataId(Name());
}

void BaseNpcDialogGraph::Describe(ClassInfo<BaseNpcDialogGraph> &c)
{
	c.Base<Asset>();
}

}
