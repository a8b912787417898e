#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

// Fetches pictures from the web, on a worker: co_await app.Get<WebPictures>().Load("https://...")
class WebPictures
{
public:
	WebPictures();
	~WebPictures(); // what is still on its way is given up

	// The bytes of a PNG or JPEG file; empty when there is none to be had within the limits below.
	Task<std::string> Load(std::string address);

	std::size_t mostBytes = 4 << 20;
	double mostSeconds = 20.0;

	// What gets the bytes behind an address; called on a worker. Tests put their own in its place.
	std::function<std::string(const std::string &address)> fetcher;

private:
	std::shared_ptr<std::atomic<bool>> isEnded = std::make_shared<std::atomic<bool>>(false);
};

}
