/*
 * Describes dialogs and dialog graphs as assets; a dialog's `input` is not among the listed
 * fields.
 */
#include "core/contracts/BaseNpcDialog.h"

#include "core/game/BaseGameData.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

void BaseNpcDialog::Describe(ClassInfo<BaseNpcDialog> &c)
{
	c.Base<Asset>();
	c.Fields<&BaseNpcDialog::title, &BaseNpcDialog::titles, &BaseNpcDialog::description, &BaseNpcDialog::descriptions,
			 &BaseNpcDialog::icon>();
}

// Shares the game data hash, so equal names give equal ids in both.
int BaseNpcDialog::MakeDataId(std::string_view id)
{
	return BaseGameData::MakeDataId(id);
}

void BaseNpcDialogGraph::Describe(ClassInfo<BaseNpcDialogGraph> &c)
{
	c.Base<Asset>();
}

}
