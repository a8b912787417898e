#pragma once

#include <string>

#include "engine/core/content/Content.h"
#include "engine/core/object/Describe.h"

namespace Talvaro::MMO
{

// A central server that the server list offers.
class MmoNetworkSetting : public Asset
{
public:
	static void Describe(ClassInfo<MmoNetworkSetting> &c)
	{
		c.Base<Asset>();
		c.Fields<&MmoNetworkSetting::title, &MmoNetworkSetting::networkAddress, &MmoNetworkSetting::networkPort>();
	}

	std::string title = "Local Server"; // shown as it is, unless it is a text key
	std::string networkAddress = "127.0.0.1";
	int networkPort = 6000;
};

}
