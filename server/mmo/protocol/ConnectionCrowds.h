#pragma once

#include <functional>

#include "engine/core/async/Routine.h"
#include "engine/net/transport/NetworkManager.h"

namespace Talvaro::MMO
{

// Keeps one machine from locking players and servers out with idle connections. Whenever the server is full, each
// address keeps only its newest few anonymous connections. Runs until the server stops.
Routine ShedCrowdsWhenFull(NetworkManager &manager, std::function<bool(ConnectionId)> isAnonymous);

}
