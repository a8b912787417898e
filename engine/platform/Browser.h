#pragma once

#include <functional>
#include <string>

namespace Talvaro
{

// Opens web pages in the player's default browser: app.Get<Browser>().Open("https://...")
class Browser
{
public:
	// Accepts http and https URLs only; anything else is logged and ignored.
	void Open(const std::string &url);

	// Replaces the system browser, for tests.
	std::function<void(const std::string &url)> opener;
};

// True if it starts with http:// or https:// and contains no whitespace or control characters.
bool IsHttpUrl(const std::string &url);

}
