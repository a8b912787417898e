#pragma once

namespace Talvaro
{

class Application;

}

namespace Talvaro::MMO
{

// Runs a new peer as the servers that its command line and the configuration file name, until it quits or gets a
// signal. Returns the exit status: 1 if it could not start or go on, 2 without a role. The process then has 30 s
// to destroy the peer and exit.
//
// Give the peer no data folder. A server writes only its log there: the folder's other files are a game's, and opening
// it would roll back a save that this game is writing.
int RunServer(Application &app);

}
