#pragma once

namespace Talvaro
{

class Application;

namespace Detail
{
// Application::Current without the call, for what is read so often that a call counts. None while there is no peer.
extern constinit thread_local Application *currentPeer;
}

}
