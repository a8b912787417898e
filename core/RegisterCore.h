#pragma once

namespace Talvaro
{

// Registers this folder's classes, so that content files can instantiate them.
void RegisterCore();

}
