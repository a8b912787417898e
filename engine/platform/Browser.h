#pragma once

#include <functional>
#include <string>

namespace Talvaro
{

// Shows web pages in the player's own browser: app.Get<Browser>().Open("https://...")
class Browser
{
public:
	// Only addresses with http or https; others are logged and left alone.
	void Open(const std::string &address);

	// What opens them; tests put their own in its place.
	std::function<void(const std::string &address)> opener;
};

// An address that begins with http:// or https:// and has no blanks in it.
bool IsWebAddress(const std::string &address);

}
