#include "engine/net/transport/ThreadedTransport.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace Talvaro
{

namespace
{

// The worker reads no more often than this: in a crowd, waking up for every datagram would cost more, since each
// service call walks through all links. The longer a round has taken, the longer it rests.
constexpr std::chrono::steady_clock::duration minReadInterval = std::chrono::milliseconds(2),
											  maxReadInterval = std::chrono::milliseconds(10);
constexpr int restPerWork = 8;
// In a flood the worker hands over what it has read, and sends what is waiting, after this many events.
constexpr std::size_t eventsPerRound = 2048;
// While the inbox is this full the worker stops reading, so a flood cannot fill the memory. A flooder must not reach it
// within one frame, or the others' packets would wait behind its own; once it is dropped, those cost next to nothing.
constexpr std::size_t maxInboxBytes = 16 * 1024 * 1024;
constexpr std::size_t maxOutboxBytes = 64 * 1024 * 1024; // beyond this, Flush waits for the worker
constexpr std::size_t maxKeptBytes = 1024 * 1024;        // of an emptied buffer

// Records whose payloads lie back to back in one buffer.
template <class Record> struct RecordQueue
{
	std::vector<Record> records;
	std::vector<std::uint8_t> bytes;

	std::size_t SizeInBytes() const { return records.size() * sizeof(Record) + bytes.size(); }
	void Push(Record record, std::span<const std::uint8_t> payload)
	{
		record.size = payload.size();
		records.push_back(std::move(record));
		bytes.insert(bytes.end(), payload.begin(), payload.end());
	}
	void TakeAll(RecordQueue &from)
	{
		if (records.empty())
			return std::swap(*this, from);
		records.insert(records.end(), from.records.begin(), from.records.end());
		bytes.insert(bytes.end(), from.bytes.begin(), from.bytes.end());
		from.Clear();
	}
	void Clear()
	{
		records.clear();
		bytes.clear();
		if (records.capacity() * sizeof(Record) > maxKeptBytes)
			records.shrink_to_fit();
		if (bytes.capacity() > maxKeptBytes)
			bytes.shrink_to_fit();
	}
};

class ThreadedTransport final : public Transport
{
public:
	ThreadedTransport(std::unique_ptr<Transport> value, double seconds) : inner(std::move(value)), maxStall(seconds) {}
	~ThreadedTransport() override
	{
		Stop();
		close(wakeUp);
	}

	bool Listen(int wantedPort, int maxLinks) override
	{
		Stop();
		if (!inner->Listen(wantedPort, maxLinks))
			return false;
		port = inner->Port();
		worker = std::thread(&ThreadedTransport::Run, this);
		return true;
	}

	void Connect(const std::string &address, int remotePort) override
	{
		Stop();
		inner->Connect(address, remotePort);
		worker = std::thread(&ThreadedTransport::Run, this);
	}

	int Port() const override { return port; }

	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		Enqueue(Command::Kind::Send, link, channel, packet);
	}
	void Disconnect(LinkId link) override { Enqueue(Command::Kind::Disconnect, link); }
	void Drop(LinkId link) override { Enqueue(Command::Kind::Drop, link); }

	void Flush() override
	{
		if (pending.records.empty())
			return;
		std::unique_lock lock(mutex);
		outboxTaken.wait(lock, [this] { return outbox.bytes.size() < maxOutboxBytes; });
		const bool isWorkerAwake = !outbox.records.empty();
		outbox.TakeAll(pending);
		lock.unlock();
		if (!isWorkerAwake)
			eventfd_write(wakeUp, 1);
	}

	bool Poll(Event &event) override
	{
		if (!std::exchange(isPolling, true))
		{
			polled.Clear();
			nextRecord = nextByte = 0;
			const std::lock_guard lock(mutex);
			polled.TakeAll(inbox);
			wasPolled = true;
		}
		while (nextRecord < polled.records.size())
		{
			const Received &received = polled.records[nextRecord++];
			const std::span data = std::span(polled.bytes).subspan(nextByte, received.size);
			nextByte += received.size;
			if (!Track(received))
				continue;
			event = {.kind = received.kind, .link = received.link, .reason = received.reason};
			if (nextRecord + 3 < polled.records.size())
				event.upcoming = polled.records[nextRecord + 3].link;
			if (received.kind == Event::Kind::Error)
				event.error.assign(data.begin(), data.end());
			else if (received.kind == Event::Kind::Connected)
				event.address.assign(data.begin(), data.end());
			else
				event.data = data;
			return true;
		}
		return isPolling = false;
	}

	void Stop() override
	{
		if (worker.joinable())
		{
			Flush();
			{
				const std::lock_guard lock(mutex);
				isStopping = true;
			}
			eventfd_write(wakeUp, 1);
			worker.join();
		}
		inner->Stop();
		isStopping = isPolling = false;
		port = 0;
		inbox.Clear();
		links.clear();
		generations.clear();
	}

private:
	struct Command
	{
		enum class Kind : std::uint8_t
		{
			Send,
			Disconnect,
			Drop,
		};
		Kind kind;
		Channel channel;
		LinkId link;
		std::uint32_t generation;
		std::size_t size = 0;
	};
	struct Received
	{
		Event::Kind kind;
		DisconnectReason reason;
		LinkId link;
		std::size_t size = 0;
	};
	// The worker may have given a link to a new peer before the main thread has heard that the old one left. Both count
	// the link's connections, and a command for an earlier one is dropped.
	struct LinkState
	{
		std::uint32_t generation = 0;
		bool isOpen = false;
	};

	void Enqueue(Command::Kind kind, LinkId link, Channel channel = {}, std::span<const std::uint8_t> packet = {})
	{
		if (link >= links.size() || !links[link].isOpen)
			return;
		pending.Push({kind, channel, link, links[link].generation}, packet);
		links[link].isOpen = kind == Command::Kind::Send;
	}

	// Returns false for what arrived on a link that this side has closed since.
	bool Track(const Received &received)
	{
		if (received.kind == Event::Kind::Error)
			return true;
		if (received.link >= links.size())
			links.resize(received.link + 1);
		LinkState &link = links[received.link];
		if (received.kind == Event::Kind::Connected)
			link = {link.generation + 1, true};
		if (received.kind == Event::Kind::Disconnected)
			return std::exchange(link.isOpen, false) || link.generation == 0; // or a failed attempt to connect
		return link.isOpen;
	}

	void Run()
	{
		RecordQueue<Command> commands;
		RecordQueue<Received> received;
		auto lastPollTime = std::chrono::steady_clock::now(), nextReadTime = lastPollTime;
		for (;;)
		{
			std::unique_lock lock(mutex);
			const bool hasMoreToRead = received.records.size() == eventsPerRound;
			inbox.TakeAll(received);
			if (!hasMoreToRead && !isStopping && outbox.records.empty())
			{
				lock.unlock();
				WaitForWork(nextReadTime);
				lock.lock();
			}
			commands.TakeAll(outbox);
			const auto now = std::chrono::steady_clock::now();
			if (std::exchange(wasPolled, false))
				lastPollTime = now;
			const bool isLastRound = isStopping;
			const std::size_t queuedBytes = inbox.SizeInBytes();
			lock.unlock();
			outboxTaken.notify_one();

			Execute(commands);
			if (isLastRound)
				return;
			if (now - lastPollTime > maxStall)
				nextReadTime = now + maxReadInterval;
			if (now < nextReadTime && !hasMoreToRead)
				continue;
			for (Event event; received.records.size() < eventsPerRound &&
							  queuedBytes + received.SizeInBytes() < maxInboxBytes && inner->Poll(event);)
			{
				if (event.kind == Event::Kind::Connected)
				{
					generations.resize(std::max<std::size_t>(generations.size(), event.link + 1));
					++generations[event.link];
				}
				const std::string &text = event.kind == Event::Kind::Error ? event.error : event.address;
				if (event.kind == Event::Kind::Error || event.kind == Event::Kind::Connected)
					event.data = {reinterpret_cast<const std::uint8_t *>(text.data()), text.size()};
				received.Push({event.kind, event.reason, event.link}, event.data);
			}
			const auto end = std::chrono::steady_clock::now();
			nextReadTime = end + std::clamp((end - now) * restPerWork, minReadInterval, maxReadInterval);
		}
	}

	// Returns when there is something to send, or, after a rest, something to read.
	void WaitForWork(std::chrono::steady_clock::time_point nextReadTime)
	{
		pollfd waited[] = {{wakeUp, POLLIN, 0}, {-1, POLLIN, 0}};
		const auto rest = std::chrono::ceil<std::chrono::milliseconds>(nextReadTime - std::chrono::steady_clock::now());
		if (poll(waited, 1, std::max(static_cast<int>(rest.count()), 0)) == 0)
		{
			const IdleWait idle = inner->GetIdleWait();
			waited[1].fd = idle.socket;
			poll(waited, 2, idle.milliseconds);
		}
		if (eventfd_t ignored; waited[0].revents != 0)
			eventfd_read(wakeUp, &ignored);
	}

	void Execute(RecordQueue<Command> &commands)
	{
		if (commands.records.empty())
			return;
		std::size_t offset = 0;
		for (const Command &command : commands.records)
		{
			const std::span packet = std::span(commands.bytes).subspan(offset, command.size);
			offset += command.size;
			if (command.generation < generations[command.link])
				continue;
			if (command.kind == Command::Kind::Send)
				inner->Send(command.link, command.channel, packet);
			else if (command.kind == Command::Kind::Disconnect)
				inner->Disconnect(command.link);
			else
				inner->Drop(command.link);
		}
		inner->Flush();
		commands.Clear();
	}

	// Main thread.
	std::thread worker;
	RecordQueue<Command> pending;
	RecordQueue<Received> polled;
	std::size_t nextRecord = 0, nextByte = 0; // in `polled`
	std::vector<LinkState> links;
	bool isPolling = false;
	int port = 0;

	// Shared, under the mutex.
	std::mutex mutex;
	std::condition_variable outboxTaken;
	const int wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK); // signalled for an outbox that was empty, and to stop
	RecordQueue<Command> outbox;
	RecordQueue<Received> inbox;
	bool isStopping = false, wasPolled = false;

	// The worker's, while it runs.
	std::unique_ptr<Transport> inner;
	std::chrono::duration<double> maxStall;
	std::vector<std::uint32_t> generations; // of each link
};

}

std::unique_ptr<Transport> MakeThreadedTransport(std::unique_ptr<Transport> inner, double maxStall)
{
	return std::make_unique<ThreadedTransport>(std::move(inner), maxStall);
}

}
