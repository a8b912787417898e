#pragma once

namespace Talvaro
{

// Registers the classes of the HUD so that content files can name them.
void RegisterHudUi();

}
