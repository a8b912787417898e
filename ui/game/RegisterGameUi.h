#pragma once

namespace Talvaro
{

// Registers the HUD, the home menu and their windows.
void RegisterGameUi();

}
