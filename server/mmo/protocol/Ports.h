#pragma once

namespace Talvaro::MMO
{

// Whether a server could listen on this port now: it is bound once as the transport would bind it.
bool CanBindPort(int port, bool useWebSocket);

}
