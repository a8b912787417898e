#pragma once

namespace Talvaro
{

// Registers the views of a character: stats, items, skills, hotkeys, quests and recipes.
void RegisterCharacterUi();

}
