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
	std::size_t mostBytes;
	std::shared_ptr<std::atomic<bool>> isEnded;
};

std::size_t Receive(const char *data, std::size_t, std::size_t size, void *target)
{
	auto &download = *static_cast<Download *>(target);
	if (download.bytes.size() + size > download.mostBytes)
		return 0; // ends the transfer
	download.bytes.append(data, size);
	return size;
}

int GoOn(void *target, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
	return *static_cast<Download *>(target)->isEnded ? 1 : 0;
}

std::string Fetch(const std::string &address, Download download, double mostSeconds)
{
	static std::once_flag once;
	std::call_once(once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
	const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
	if (!curl)
		return {};

	curl_easy_setopt(curl.get(), CURLOPT_URL, address.c_str());
	curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "http,https");
	curl_easy_setopt(curl.get(), CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
	curl_easy_setopt(curl.get(), CURLOPT_FOLLOWLOCATION, 1L);
	curl_easy_setopt(curl.get(), CURLOPT_MAXREDIRS, 5L);
	curl_easy_setopt(curl.get(), CURLOPT_FAILONERROR, 1L);
	curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L);
	curl_easy_setopt(curl.get(), CURLOPT_TIMEOUT_MS, static_cast<long>(mostSeconds * 1000.0));
	curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, Receive);
	curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &download);
	curl_easy_setopt(curl.get(), CURLOPT_NOPROGRESS, 0L);
	curl_easy_setopt(curl.get(), CURLOPT_XFERINFOFUNCTION, GoOn);
	curl_easy_setopt(curl.get(), CURLOPT_XFERINFODATA, &download);

	const CURLcode result = curl_easy_perform(curl.get());
	OPENSSL_thread_stop(); // its notes on this thread, which the library is too late to drop when the process ends
	if (result == CURLE_OK)
		return std::move(download.bytes);
	LogWarning("[WebPictures] {} is not shown: {}", address, curl_easy_strerror(result));
	return {};
}

bool IsPicture(const std::string &bytes)
{
	return bytes.starts_with("\x89PNG\r\n\x1a\n") || bytes.starts_with("\xff\xd8\xff");
}

}

WebPictures::WebPictures() = default;

WebPictures::~WebPictures()
{
	*isEnded = true;
}

Task<std::string> WebPictures::Load(std::string address)
{
	if (!IsWebAddress(address))
	{
		LogWarning("[WebPictures] \"{}\" is no web address: no picture", address);
		co_return std::string();
	}
	std::string bytes = co_await OnWorker(
		[address, fetch = fetcher, download = Download{{}, mostBytes, isEnded}, mostSeconds = mostSeconds]
		{ return fetch ? fetch(address) : Fetch(address, download, mostSeconds); });
	if (!bytes.empty() && !IsPicture(bytes))
	{
		LogWarning("[WebPictures] What {} holds is no picture", address);
		bytes.clear();
	}
	co_return bytes;
}

}
