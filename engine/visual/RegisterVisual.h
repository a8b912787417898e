#pragma once

namespace Talvaro
{

// Registers this library's classes so that content files can name them.
void RegisterVisual();

}
