#pragma once

namespace Talvaro
{

// Registers the classes of this folder that content files may name.
void RegisterUi();

}
