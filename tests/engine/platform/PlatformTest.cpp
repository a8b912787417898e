#include <gtest/gtest.h>

#include "engine/core/TestBench.h"
#include "engine/platform/Browser.h"
#include "engine/platform/DataFolder.h"
#include "engine/platform/Digest.h"
#include "engine/platform/GameServices.h"
#include "engine/platform/WebPictures.h"

namespace Talvaro
{

TEST(Digest, KnowsMd5AndBase64)
{
	EXPECT_EQ(Md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
	EXPECT_EQ(Md5Hex("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");

	for (const auto &[bytes, text] : std::map<std::string, std::string>{
			 {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xff\xfe", 3), "AP/+"}})
	{
		EXPECT_EQ(ToBase64(bytes), text);
		EXPECT_EQ(FromBase64(text), bytes);
	}
	for (const char *text : {"Zg=", "Zg", "Z===", "====", "Zg==Zg==", "Z g=", " Zm9v", "Zm9v\n\n\n\n", "Zm_v"})
		EXPECT_EQ(FromBase64(text), std::nullopt) << text;
}

TEST(Browser, OpensOnlyWebAddresses)
{
	TestPeer peer;
	auto &browser = peer->Get<Browser>();
	std::vector<std::string> opened;
	browser.opener = [&](const std::string &address) { opened.push_back(address); };
	for (const char *address : {"https://example.org/a?b=1", "HTTP://example.org", "file:///etc/passwd", "--help", "",
								"https://example.org/ --new-window", "javascript:alert(1)"})
		browser.Open(address);
	EXPECT_EQ(opened, (std::vector<std::string>{"https://example.org/a?b=1", "HTTP://example.org"}));
}

TEST(WebPictures, GiveOnlyPicturesFromTheWeb)
{
	TestPeer peer;
	auto &pictures = peer->Get<WebPictures>();
	const std::string png = "\x89PNG\r\n\x1a\n...";
	pictures.fetcher = [&](const std::string &address)
	{ return address.ends_with(".png") ? png : std::string("<html>"); };

	const auto load = [&](const char *address)
	{
		const auto task = pictures.Load(address);
		for (int i = 0; i < 5000 && !task.IsDone(); ++i)
		{
			usleep(200);
			peer.Frame();
		}
		return task.Result();
	};
	EXPECT_EQ(load("https://example.org/icon.png"), png);
	EXPECT_EQ(load("https://example.org/icon"), "");
	EXPECT_EQ(load("file:///icon.png"), "");
}

TEST(GameServices, KeepsFilesAndScoresAndFailsWhenTold)
{
	TestPeer peer;
	auto &services = peer->Get<GameServices>();
	const auto answer = [&](auto task)
	{
		EXPECT_FALSE(task.IsDone()) << "answers come later";
		peer.Frames(2);
		return task.Result();
	};
	EXPECT_EQ(answer(services.Open("a.sav")), ServiceStatus::NotSignedIn);
	services.Fail(ServiceStep::SignIn, ServiceStatus::NoConnection);
	EXPECT_FALSE(answer(services.SignIn()));
	services.Fail(ServiceStep::SignIn, ServiceStatus::Success);
	EXPECT_TRUE(answer(services.SignIn()));

	EXPECT_EQ(answer(services.Open("a.sav")), ServiceStatus::Success);
	EXPECT_EQ(answer(services.Commit("a.sav", "bytes")), ServiceStatus::Success);
	services.Fail(ServiceStep::Commit, ServiceStatus::NoConnection);
	EXPECT_EQ(answer(services.Commit("a.sav", "others")), ServiceStatus::NoConnection);
	EXPECT_EQ(answer(services.Read("a.sav")).bytes, "bytes");
	EXPECT_EQ(answer(services.Open("../a.sav")), ServiceStatus::Refused);
	EXPECT_EQ(answer(services.Delete("a.sav")), ServiceStatus::Success);
	EXPECT_EQ(answer(services.Read("a.sav")).bytes, "");

	EXPECT_TRUE(answer(services.ReportScore("days", 250)));
	EXPECT_TRUE(answer(services.ReportScore("days", 100)));
	EXPECT_EQ(services.Score("days"), 250);
}

}
