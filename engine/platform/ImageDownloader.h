#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

// Downloads images on a worker thread: co_await app.Get<ImageDownloader>().Load("https://...")
class ImageDownloader
{
public:
	ImageDownloader();
	~ImageDownloader(); // cancels pending downloads

	// The bytes of a PNG or JPEG file. Empty if the download fails, exceeds the limits below or is not an image.
	Task<std::string> Load(std::string url);

	std::size_t maxBytes = 4 << 20;
	double timeoutSeconds = 20.0;

	// Replaces the HTTP request, for tests. Called on a worker thread.
	std::function<std::string(const std::string &url)> fetcher;

private:
	std::shared_ptr<std::atomic<bool>> isCancelled = std::make_shared<std::atomic<bool>>(false);
};

}
