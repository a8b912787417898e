#pragma once

namespace Talvaro
{

// Registers the classes of ui/framework that content files may name.
void RegisterUiFramework();

}
