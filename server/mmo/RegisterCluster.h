#pragma once

namespace Talvaro::MMO
{

// Registers the classes of the cluster's servers, and the databases, for content loading.
void RegisterCluster();

}
