#pragma once

#include <string>

#include "engine/core/content/Content.h"

namespace Talvaro
{

// Connection settings of a LAN game.
class NetworkSetting : public Asset
{
public:
	static void Describe(ClassInfo<NetworkSetting> &c);
	std::string networkAddress = "127.0.0.1";
	int networkPort = 7770;
	int maxConnections = 4;
};

}
