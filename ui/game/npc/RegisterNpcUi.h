#pragma once

namespace Talvaro
{

// The NPC window, and the quest, crafting and item service views that go with it.
void RegisterNpcUi();

}
