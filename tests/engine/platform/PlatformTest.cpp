/*
 * Checks digests, the opening of web addresses, image downloads and the simulated game services.
 * Downloads run first with a replaced fetcher, then against a small HTTP server on its own thread,
 * so redirects, errors and stalls are real but stay on the machine. Results of downloads and
 * services arrive while the peer runs frames, so both helpers, Load and answer, run frames before
 * they take a result.
 */
#include <chrono>
#include <thread>

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/platform/Browser.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Digest.h"
#include "engine/platform/GameServices.h"
#include "engine/platform/ImageDownloader.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

namespace
{

// The PNG signature and three dots. The tests expect this to pass as an image, so the downloader
// must not require a picture that decodes.
const std::string png = "\x89PNG\r\n\x1a\n...";

// A minimal HTTP server on a loopback port that serves one request at a time.
class WebServer
{
public:
	WebServer()
	{
		// The port stays zero, so the system picks a free one, and getsockname reads it back for
		// the base address.
		sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
		socklen_t size = sizeof address;
		bind(listener, reinterpret_cast<sockaddr *>(&address), size);
		listen(listener, 8);
		getsockname(listener, reinterpret_cast<sockaddr *>(&address), &size);
		base = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
		// Started last, because Serve accepts on the socket as soon as it runs.
		thread = std::thread([this] { Serve(); });
	}
	~WebServer()
	{
		// Wakes the thread from accept, which then fails and ends the loop. The socket is closed
		// only after the join, so its number can't be reused while the thread still works with it.
		shutdown(listener, SHUT_RDWR);
		thread.join();
		close(listener);
	}

	std::string base;

private:
	void Serve()
	{
		for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client))
		{
			std::string request(1000, '\0');
			// A failed recv returns -1, which is clamped to an empty request and answered with
			// 404.
			request.resize(
				static_cast<std::size_t>(std::max<ssize_t>(0, recv(client, request.data(), request.size(), 0))));
			// The error and endless answers also carry the PNG bytes, so only the status or the
			// size can be the reason to reject them. The endless one goes on until the client
			// hangs up and Send fails.
			if (request.starts_with("GET /icon"))
				Send(client, "HTTP/1.0 200 OK\r\n\r\n" + png);
			else if (request.starts_with("GET /moved"))
				Send(client, "HTTP/1.0 302 Found\r\nLocation: /icon\r\n\r\n");
			else if (request.starts_with("GET /inside"))
				Send(client, "HTTP/1.0 302 Found\r\nLocation: file:///proc/self/exe\r\n\r\n");
			else if (request.starts_with("GET /endless"))
				for (Send(client, "HTTP/1.0 200 OK\r\n\r\n" + png); Send(client, std::string(10'000, 'x'));)
					;
			else if (request.starts_with("GET /slow"))
				recv(client, request.data(), request.size(), 0); // blocks until the client times out
			else
				Send(client, "HTTP/1.0 404 Not Found\r\n\r\n" + png);
		}
	}
	static bool Send(int client, const std::string &text)
	{
		// MSG_NOSIGNAL turns writing to a closed connection into an error; the default SIGPIPE
		// would end the whole test program.
		return send(client, text.data(), text.size(), MSG_NOSIGNAL) > 0;
	}

	int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
	std::thread thread;
};

// Runs frames until the download is done, waiting at least 200 microseconds for each, so about ten
// seconds or more before it gives up. A rejected download is expected to give an empty string.
std::string Load(TestPeer &peer, const std::string &address)
{
	const auto task = peer->Get<ImageDownloader>().Load(address);
	for (int i = 0; i < 50'000 && !task.IsDone(); ++i)
	{
		usleep(200);
		peer.Frame();
	}
	return task.Result();
}

}

TEST(Digest, MatchesMd5AndBase64TestVectors)
{
	EXPECT_EQ(Md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
	EXPECT_EQ(Md5Hex("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");

	// The last vector covers a zero byte and both special characters: 00 FF FE splits into the
	// six-bit values 0, 15, 63 and 62, which are A, P, / and +.
	for (const auto &[bytes, text] : std::map<std::string, std::string>{
			 {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xff\xfe", 3), "AP/+"}})
		EXPECT_EQ(ToBase64(bytes), text);
}

TEST(Browser, OpensOnlyHttpUrls)
{
	TestPeer peer;
	auto &browser = peer->Get<Browser>();
	std::vector<std::string> opened;
	// Replaces the launcher, so the test records addresses and opens nothing.
	browser.opener = [&](const std::string &address) { opened.push_back(address); };
	// The scheme counts in either case. An address that looks like an option or contains a space
	// must not get through, since a launched program could take it for a switch.
	for (const char *address : {"https://example.org/a?b=1", "HTTP://example.org", "file:///etc/passwd", "--help", "",
								"https://example.org/ --new-window", "javascript:alert(1)"})
		browser.Open(address);
	EXPECT_EQ(opened, (std::vector<std::string>{"https://example.org/a?b=1", "HTTP://example.org"}));
}

TEST(ImageDownloader, AcceptsOnlyImagesOverHttp)
{
	TestPeer peer;
	peer->Get<ImageDownloader>().fetcher = [](const std::string &address)
	{ return address.ends_with(".png") ? png : std::string("<html>"); };

	EXPECT_EQ(Load(peer, "https://example.org/icon.png"), png);
	EXPECT_EQ(Load(peer, "https://example.org/icon"), "");
	EXPECT_EQ(Load(peer, "file:///icon.png"), "");
}

TEST(ImageDownloader, EnforcesSizeTimeAndRedirectLimits)
{
	// Declared before the peer and so destroyed after it: the server outlives the downloads.
	WebServer server;
	TestPeer peer;
	EXPECT_EQ(Load(peer, server.base + "/icon"), png);
	EXPECT_EQ(Load(peer, server.base + "/moved"), png);
	EXPECT_EQ(Load(peer, server.base + "/inside"), "");
	EXPECT_EQ(Load(peer, server.base + "/missing"), "");
	EXPECT_EQ(Load(peer, server.base + "/endless"), "");
	// Shortened only for the last request, so the earlier ones keep the normal limit.
	peer->Get<ImageDownloader>().timeoutSeconds = 0.1;
	EXPECT_EQ(Load(peer, server.base + "/slow"), "");
}

TEST(GameServices, StoresFilesAndScoresAndSimulatesFailures)
{
	TestPeer peer;
	auto &services = peer->Get<GameServices>();
	// Every request must still be open right after the call and be answered within two frames.
	const auto answer = [&](auto task)
	{
		EXPECT_FALSE(task.IsDone()) << "answers come later";
		peer.Frames(2);
		return task.Result();
	};
	EXPECT_EQ(answer(services.Open("a.sav")), ServiceStatus::NotSignedIn);
	services.SimulateFailure(ServiceRequest::SignIn, ServiceStatus::NoConnection);
	EXPECT_FALSE(answer(services.SignIn()));
	// Success as the simulated status lets the sign-in work again.
	services.SimulateFailure(ServiceRequest::SignIn, ServiceStatus::Success);
	EXPECT_TRUE(answer(services.SignIn()));

	EXPECT_EQ(answer(services.Open("a.sav")), ServiceStatus::Success);
	EXPECT_EQ(answer(services.Commit("a.sav", "bytes")), ServiceStatus::Success);
	services.SimulateFailure(ServiceRequest::Commit, ServiceStatus::NoConnection);
	// The failed commit must leave the stored bytes alone, so the next read still gives "bytes".
	EXPECT_EQ(answer(services.Commit("a.sav", "others")), ServiceStatus::NoConnection);
	EXPECT_EQ(answer(services.Read("a.sav")).bytes, "bytes");
	EXPECT_EQ(answer(services.Open("../a.sav")), ServiceStatus::Refused);
	EXPECT_EQ(answer(services.Delete("a.sav")), ServiceStatus::Success);
	EXPECT_EQ(answer(services.Read("a.sav")).bytes, "");

	EXPECT_TRUE(answer(services.ReportScore("days", 250)));
	EXPECT_TRUE(answer(services.ReportScore("days", 100)));
	// The lower second report succeeds but doesn't replace the best score.
	EXPECT_EQ(services.Score("days"), 250);
}

}
