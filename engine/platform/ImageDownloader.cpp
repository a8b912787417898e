/*
 * Fetches a URL with libcurl on a worker thread and returns the bytes only if they begin like a
 * PNG or JPEG file. Load copies the limits, the fetcher and the shared cancel flag into the job,
 * which then needs nothing from the ImageDownloader itself. Failures end as an empty string.
 */
#include "engine/platform/ImageDownloader.h"

#include <mutex>

#include <curl/curl.h>
#include <openssl/crypto.h>

#include "engine/core/text/Log.h"
#include "engine/platform/Browser.h"

namespace Talvaro
{

namespace
{

struct Download
{
	std::string bytes;
	std::size_t maxBytes;
	std::shared_ptr<std::atomic<bool>> isCancelled;
};

// curl passes 1 as the second argument, so the third is the length in bytes. The limit is
// inclusive: with maxBytes 100 and 90 held, 10 more fit and 11 abort.
std::size_t OnData(const char *data, std::size_t, std::size_t size, void *target)
{
	auto &download = *static_cast<Download *>(target);
	if (download.bytes.size() + size > download.maxBytes)
		return 0; // aborts the transfer
	download.bytes.append(data, size);
	return size;
}

int OnProgress(void *target, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
	// curl also calls this while no data arrives, so a stalled transfer can be cancelled.
	return *static_cast<Download *>(target)->isCancelled ? 1 : 0;
}

std::string HttpGet(const std::string &url, Download download, double timeoutSeconds)
{
	static std::once_flag once;
	std::call_once(once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
	const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
	if (!curl)
		return {};

	curl_easy_setopt(curl.get(), CURLOPT_URL, url.c_str());
	curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "http,https");
	// Redirects need their own restriction, as Load checks just the first URL.
	curl_easy_setopt(curl.get(), CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
	curl_easy_setopt(curl.get(), CURLOPT_FOLLOWLOCATION, 1L);
	curl_easy_setopt(curl.get(), CURLOPT_MAXREDIRS, 5L);
	curl_easy_setopt(curl.get(), CURLOPT_FAILONERROR, 1L);
	// Otherwise curl may use signals for timeouts, which doesn't work reliably with several
	// threads.
	curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L);
	curl_easy_setopt(curl.get(), CURLOPT_TIMEOUT_MS, static_cast<long>(timeoutSeconds * 1000.0));
	curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, OnData);
	curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &download);
	curl_easy_setopt(curl.get(), CURLOPT_NOPROGRESS, 0L);
	curl_easy_setopt(curl.get(), CURLOPT_XFERINFOFUNCTION, OnProgress);
	curl_easy_setopt(curl.get(), CURLOPT_XFERINFODATA, &download);

	const CURLcode result = curl_easy_perform(curl.get());
	OPENSSL_thread_stop(); // frees OpenSSL's thread-local state, which would leak at exit
	// After an abort, `download.bytes` may hold part of a file, so only a complete transfer
	// returns it.
	if (result == CURLE_OK)
		return std::move(download.bytes);
	LogWarning("[ImageDownloader] Can't download {}: {}", url, curl_easy_strerror(result));
	return {};
}

bool IsImage(const std::string &bytes)
{
	return bytes.starts_with("\x89PNG\r\n\x1a\n") || bytes.starts_with("\xff\xd8\xff");
}

}

ImageDownloader::ImageDownloader() = default;

// The flag is shared because a download may still be running when this object is gone.
ImageDownloader::~ImageDownloader()
{
	*isCancelled = true;
}

Task<std::string> ImageDownloader::Load(std::string url)
{
	if (!IsHttpUrl(url))
	{
		LogWarning("[ImageDownloader] \"{}\" is not an HTTP URL: not downloaded", url);
		co_return std::string();
	}
	std::string bytes = co_await OnWorker(
		[url, fetch = fetcher, download = Download{{}, maxBytes, isCancelled}, timeoutSeconds = timeoutSeconds]
		{ return fetch ? fetch(url) : HttpGet(url, download, timeoutSeconds); });
	if (!bytes.empty() && !IsImage(bytes))
	{
		LogWarning("[ImageDownloader] {} is not a PNG or JPEG image: ignored", url);
		bytes.clear();
	}
	co_return bytes;
}

}
