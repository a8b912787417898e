#pragma once

namespace Talvaro
{

// Registers the world's classes so that content files can name them.
void RegisterWorld();

}
