#pragma once

namespace Talvaro
{

// Registers the network components, so that content files can name them.
void RegisterNet();

}
