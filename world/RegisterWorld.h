#pragma once

namespace Talvaro
{

// Registers the entity classes so that content files can name them.
void RegisterWorld();

}
