#pragma once

namespace Talvaro
{

class Application;

// From now on SIGTERM, SIGINT and SIGHUP make this peer quit at its next frame, as if it had asked for it itself: what
// is running is saved and every destroy step comes. Each peer of a process can ask for it.
void QuitOnSignals(Application &app);

}
