#pragma once

namespace Talvaro
{

// Registers the windows of the home scene, the settings among them.
void RegisterHomeUi();

}
