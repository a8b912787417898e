#pragma once

namespace Talvaro::MMO
{

// Makes the classes of this folder known to content files.
void RegisterDatabase();

}
