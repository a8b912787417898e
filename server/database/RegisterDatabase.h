#pragma once

namespace Talvaro::MMO
{

// Registers the database classes for content loading.
void RegisterDatabase();

}
