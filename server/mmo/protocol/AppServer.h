#pragma once

#include <string>

#include "engine/core/object/Describe.h"
#include "server/mmo/protocol/ClusterMessages.h"

namespace Talvaro::MMO
{

// What a map-spawn, map or chat server announces to the central server, and where it finds that.
class IAppServer
{
public:
	virtual std::string CentralNetworkAddress() const = 0;
	virtual int CentralNetworkPort() const = 0;
	virtual std::string AppAddress() const = 0;
	virtual int AppPort() const = 0;
	virtual std::string AppExtra() const = 0;
	virtual CentralServerPeerType PeerType() const = 0;

protected:
	~IAppServer() = default;
};

// The settings that those three have in common.
class AppServer : public IAppServer
{
public:
	TransportFactory centralTransportFactory; // if not set, the link uses the same kind of transport as the server
	std::string centralNetworkAddress = "127.0.0.1";
	int centralNetworkPort = 6000;
	std::string machineAddress = "127.0.0.1"; // at which clients and other servers reach this one

	std::string CentralNetworkAddress() const override { return centralNetworkAddress; }
	int CentralNetworkPort() const override { return centralNetworkPort; }
	std::string AppAddress() const override { return machineAddress; }
	std::string AppExtra() const override { return {}; }

protected:
	~AppServer() = default;

	template <class T> static void DescribeAppServer(ClassInfo<T> &c)
	{
		c.template Fields<&AppServer::centralNetworkAddress, &AppServer::centralNetworkPort,
						  &AppServer::machineAddress>();
	}
};

}
