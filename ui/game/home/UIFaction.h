#pragma once

#include "core/actors/Faction.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

// Shows a faction.
class UIFaction : public UIGameDataEntry<Faction>
{
};

class UIFactionSelectionManager : public UISelectionManagerOf<UIFaction>
{
};

}
