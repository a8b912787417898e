#pragma once

namespace Talvaro
{

// Makes the widgets, layouts and other classes of this folder known to content files. Once per process.
void RegisterWidgets();

}
