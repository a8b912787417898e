#pragma once

namespace Talvaro
{

// Registers the widgets, layouts and UI assets for use in content files; see docs/ui.md. Call once per process.
void RegisterWidgets();

}
