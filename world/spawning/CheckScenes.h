#pragma once

namespace Talvaro
{

class Application;

// For the content check: loads each scene that has spawn areas, and reports those that lack the land or the water that
// their templates need.
void CheckScenes(Application &app);

}
