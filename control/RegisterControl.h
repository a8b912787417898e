#pragma once

namespace Talvaro
{

// Registers the camera and controller classes so that content files can name them.
void RegisterControl();

}
