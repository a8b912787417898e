#pragma once

namespace Talvaro
{

// Cameras, controllers and menus, for content files.
void RegisterControl();

}
