/*
 * Queues outgoing datagrams and reads incoming ones up to 32 at a time, with sendmmsg and
 * recvmmsg. A Scope makes a batch active for its thread; the two enet_ functions at the end look
 * for it, and without one they hand the call to ENet. Datagrams to send are copied and leave when
 * the batch is full or the Scope ends. Received ones that ENet has not fetched yet stay in the
 * batch for a later Scope.
 */
#include "engine/net/transport/DatagramBatch.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include <dlfcn.h>
#include <enet/enet.h>

namespace Talvaro
{

namespace
{

constexpr unsigned batchSize = 32;
constexpr std::size_t maxDatagramSize = ENET_PROTOCOL_MAXIMUM_MTU;

thread_local DatagramBatch *activeBatch = nullptr;

}

// The headers point into the other vectors, so none of them may be resized after construction.
DatagramBatch::Datagrams::Datagrams()
	: bytes(batchSize * maxDatagramSize), parts(batchSize), addresses(batchSize), headers(batchSize)
{
	for (std::size_t i = 0; i < batchSize; ++i)
	{
		parts[i] = {&bytes[i * maxDatagramSize], maxDatagramSize};
		headers[i].msg_hdr.msg_iov = &parts[i];
		headers[i].msg_hdr.msg_iovlen = 1;
		headers[i].msg_hdr.msg_name = &addresses[i];
		headers[i].msg_hdr.msg_namelen = sizeof(sockaddr_in);
	}
}

DatagramBatch::Scope::Scope(DatagramBatch *batch, int socket)
{
	activeBatch = batch;
	if (batch)
		batch->socket = socket;
}

DatagramBatch::Scope::~Scope()
{
	if (DatagramBatch *batch = std::exchange(activeBatch, nullptr))
		batch->SendAll();
}

int DatagramBatch::Send(const sockaddr_in &address, std::span<const iovec> parts)
{
	// An error from an earlier SendAll is reported here once; the datagram of this call is then
	// not queued.
	if (const int error = std::exchange(sendError, 0))
	{
		errno = error;
		return -1;
	}
	std::size_t size = 0;
	auto *const begin = static_cast<std::uint8_t *>(sent.parts[sentCount].iov_base);
	for (const iovec &part : parts)
	{
		if (part.iov_len > maxDatagramSize - size)
		{
			errno = EMSGSIZE;
			return -1;
		}
		std::memcpy(begin + size, part.iov_base, part.iov_len);
		size += part.iov_len;
	}
	sent.parts[sentCount].iov_len = size;
	sent.addresses[sentCount] = address;
	if (++sentCount == batchSize)
		SendAll();
	return static_cast<int>(size);
}

void DatagramBatch::SendAll()
{
	const unsigned count = std::exchange(sentCount, 0);
	// sendmmsg may send only some of them. With 32 queued, if 10 are sent and the 11th fails, i
	// goes from 10 to 11 and the next call tries the remaining 21.
	for (unsigned i = 0; i < count;)
		if (const int done = sendmmsg(socket, &sent.headers[i], count - i, MSG_NOSIGNAL); done > 0)
			i += static_cast<unsigned>(done);
		else
		{
			if (errno != EWOULDBLOCK)
				sendError = errno;
			++i; // this one is lost
		}
}

int DatagramBatch::Receive(sockaddr_in &address, std::span<std::uint8_t> datagram)
{
	for (;;)
	{
		if (!HasUnread())
		{
			// A short read means that the socket was drained. After a read of 5, five calls return
			// datagrams, the sixth returns 0 without a system call, and the seventh asks the
			// socket again.
			if (std::exchange(isSocketEmpty, false))
				return 0;
			const int count = recvmmsg(socket, received.headers.data(), batchSize, MSG_DONTWAIT, nullptr);
			if (count <= 0)
				return count == 0 || errno == EWOULDBLOCK ? 0 : -1;
			nextUnread = 0;
			unreadCount = static_cast<unsigned>(count);
			isSocketEmpty = unreadCount < batchSize;
		}
		const unsigned i = nextUnread++;
		const std::size_t size = received.headers[i].msg_len;
		// Returning a size of 0 would tell ENet that nothing is left to read.
		if (size == 0 || size > datagram.size())
			continue;
		std::memcpy(datagram.data(), received.parts[i].iov_base, size);
		address = received.addresses[i];
		return static_cast<int>(size);
	}
}

}

extern "C"
{
	int enet_socket_send(ENetSocket socket, const ENetAddress *address, const ENetBuffer *buffers, std::size_t count)
	{
		using namespace Talvaro;
		static const auto enetFunction = reinterpret_cast<decltype(&enet_socket_send)>(dlsym(RTLD_NEXT, __func__));
		if (!activeBatch || !address)
			return enetFunction(socket, address, buffers, count);
		sockaddr_in to{};
		to.sin_family = AF_INET;
		// ENet keeps the port in host byte order, but the host in network byte order.
		to.sin_port = htons(address->port);
		to.sin_addr.s_addr = address->host;
		return activeBatch->Send(to, {reinterpret_cast<const iovec *>(buffers), count});
	}

	int enet_socket_receive(ENetSocket socket, ENetAddress *address, ENetBuffer *buffers, std::size_t count)
	{
		using namespace Talvaro;
		static const auto enetFunction = reinterpret_cast<decltype(&enet_socket_receive)>(dlsym(RTLD_NEXT, __func__));
		if (!activeBatch || !address || count != 1)
			return enetFunction(socket, address, buffers, count);
		sockaddr_in from{};
		const int size = activeBatch->Receive(from, {static_cast<std::uint8_t *>(buffers->data), buffers->dataLength});
		if (size > 0)
			*address = {from.sin_addr.s_addr, ntohs(from.sin_port)};
		return size;
	}
}
