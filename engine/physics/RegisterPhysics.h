#pragma once

namespace Talvaro
{

// Registers the physics and navigation classes, so that content files can name them.
void RegisterPhysics();

}
