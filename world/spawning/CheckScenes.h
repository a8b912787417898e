#pragma once

namespace Talvaro
{

class Application;

// For the content check: loads each scene that is a map's or has spawn areas. It reports areas that lack the land or
// the water that their templates need, start positions where new characters die, and villagers and placed monsters that
// don't stand on the ground.
void CheckScenes(Application &app);

}
