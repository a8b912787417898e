#include "core/BaseNpcDialog.h"

#include "core/BaseGameData.h"
#include "engine/core/Describe.h"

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
