#pragma once

namespace Talvaro
{

// Registers the item entry, the bag and the equipment with the content loader.
void RegisterItemUi();

}
