#include "server/mmo/RegisterCluster.h"

#include "engine/core/object/Describe.h"
#include "server/database/RegisterDatabase.h"

namespace Talvaro::MMO
{

void RegisterCluster()
{
	RegisterDatabase();
}

}
