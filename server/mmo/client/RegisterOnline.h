#pragma once

namespace Talvaro::MMO
{

// Registers the online session and its windows for content loading.
void RegisterOnline();

}
