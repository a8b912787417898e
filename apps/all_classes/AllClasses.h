#pragma once

namespace Talvaro
{

// Registers every engine and game class for content loading. Call once, before the first peer is created.
void RegisterAllClasses();

}
