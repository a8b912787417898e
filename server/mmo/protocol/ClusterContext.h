#pragma once

#include <string>

#include "server/database/sql/BaseDatabase.h"

namespace Talvaro::MMO
{

// What the roles of one server process share: App().Get<ClusterContext>(). It is filled before any of them starts.
struct ClusterContext
{
	// The secret with which servers prove themselves to each other. Empty: only servers on the same machine are
	// accepted.
	std::string clusterKey;
	Ref<BaseDatabase> database;
};

}
