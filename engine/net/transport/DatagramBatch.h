#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include <netinet/in.h>
#include <sys/socket.h>

namespace Talvaro
{

// Sends and reads the datagrams of a busy server's socket many at a time. ENet makes a system call for each, which
// would take most of the transport's time.
//
// ENet has no setting for this, so DatagramBatch.cpp replaces its functions enet_socket_send and enet_socket_receive:
// the program's definitions win over those of the shared library. Outside of a Scope they call ENet's own.
class DatagramBatch
{
public:
	// While it exists, this thread's ENet calls use the batch. It must be for one socket only. Its end sends.
	class Scope
	{
	public:
		Scope(DatagramBatch *batch, int socket); // without a batch it does nothing
		~Scope();
		Scope(const Scope &) = delete;
		Scope &operator=(const Scope &) = delete;
	};

	// Datagrams that were read from the socket, but not yet by ENet.
	bool HasUnread() const { return nextUnread < unreadCount; }

	// What ENet calls, with its results: the datagram's size, 0 if there is none or no room, or -1 and errno.
	int Send(const sockaddr_in &address, std::span<const iovec> parts);
	int Receive(sockaddr_in &address, std::span<std::uint8_t> datagram);

private:
	struct Datagrams
	{
		Datagrams();

		std::vector<std::uint8_t> bytes;
		std::vector<iovec> parts; // one for each datagram
		std::vector<sockaddr_in> addresses;
		std::vector<mmsghdr> headers;
	};

	void SendAll();

	Datagrams sent, received;
	unsigned sentCount = 0, nextUnread = 0, unreadCount = 0;
	bool isSocketEmpty = false;
	int sendError = 0; // for the next Send to report
	int socket = -1;
};

}
