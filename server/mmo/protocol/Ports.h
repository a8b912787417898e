#pragma once

#include <string>

namespace Talvaro::MMO
{

// Whether a server could listen on this port now: it is bound once as the transport would bind it.
bool CanBindPort(int port, bool useWebSocket);

// The same for all processes that reach each other's ports at 127.0.0.1: on one machine, but not in two containers
// there. Empty if the system doesn't tell.
std::string LoopbackId();

}
