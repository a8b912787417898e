#pragma once

namespace Talvaro
{

// Registers the views of stats, buffs, skills, summons and hotkeys.
void RegisterSheetUi();

}
