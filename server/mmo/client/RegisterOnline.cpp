#include "server/mmo/client/RegisterOnline.h"

#include "engine/core/object/Describe.h"

namespace Talvaro::MMO
{

void RegisterOnline() {}

}
