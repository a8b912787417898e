#pragma once

namespace Talvaro
{

class Application;

}

namespace Talvaro::MMO
{

// Runs a new peer as the servers that its command line and the configuration file name, until it quits or gets a
// signal. Returns the exit status: 1 if it could not start or go on, or if a last save was lost, also by a map server
// that it started; 2 without a role. All roles have stopped by then.
// If that takes more than 30 s, SIGALRM ends the process.
//
// Give the peer no data folder. A server writes only its log there: the folder's other files are a game's, and opening
// it would roll back a save that this game is writing.
int RunServer(Application &app);

}
