#pragma once

namespace Talvaro
{

class Application;

namespace Detail
{
// Application::Current without the function call, for hot paths. Null if there is no current peer.
extern constinit thread_local Application *currentPeer;
}

}
