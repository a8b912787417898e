#pragma once

namespace Talvaro
{

// Makes every class of the engine and the game known to content files. Call it once, before the first peer is made.
void RegisterAllClasses();

}
