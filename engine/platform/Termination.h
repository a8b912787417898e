#pragma once

namespace Talvaro
{

class Application;

// Makes SIGTERM, SIGINT and SIGHUP shut this peer down gracefully in its next frame, as Application::Quit does: the
// game is saved and every OnDestroy runs. An ignored SIGHUP stays ignored, and SIGPIPE is from then on. May be called
// for each peer of a process.
void QuitOnSignals(Application &app);

}
