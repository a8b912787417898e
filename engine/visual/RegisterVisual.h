#pragma once

namespace Talvaro
{

// Makes the classes of this folder known to content files.
void RegisterVisual();

}
