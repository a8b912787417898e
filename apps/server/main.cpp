// A dedicated server of the cluster, without a window. docs/operators.md lists its switches.

#include "apps/all_classes/AllClasses.h"
#include "engine/core/scene/Application.h"
#include "server/mmo/instance/RunServer.h"

using namespace Talvaro;

int main(int argc, char **argv)
{
	RegisterAllClasses();
	Application app({.name = "Server", .arguments = {argv, argv + argc}});
	return MMO::RunServer(app);
}
