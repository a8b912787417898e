#include "tests/apps/GameDriver.h"

#include <algorithm>
#include <cmath>
#include <set>

#include <fmt/core.h>
#include <nlohmann/json.hpp>

namespace Talvaro
{

bool ScreenElement::Shows(const std::string &text) const
{
	return text.empty() || std::ranges::any_of(texts, [&](const std::string &t) { return t.find(text) != t.npos; });
}

float ScreenElement::Distance() const
{
	return std::hypot(right, ahead);
}

GameDriver::GameDriver(VirtualDisplay &display, const std::filesystem::path &program,
					   const std::filesystem::path &folder)
	: display(display),
	  // The graphics driver and D-Bus leak, from libraries that are unloaded before a suppression could name them.
	  // A small quarantine and short allocation traces take a third off the start.
	  // Some players set SDL_VIDEODRIVER to wayland for all programs; the game takes X11 all the same.
	  // On a developer's Wayland desktop, the game would take Xvfb for Xwayland.
	  process({"-u", "WAYLAND_DISPLAY", "ASAN_OPTIONS=detect_leaks=0:quarantine_size_mb=16:malloc_context_size=4",
			   "DISPLAY=" + display.Name(), "SDL_VIDEODRIVER=wayland", "XMODIFIERS=@im=none", "ALSOFT_DRIVERS=null",
			   "LIBGL_ALWAYS_SOFTWARE=1", "LP_NUM_THREADS=2", "XDG_CACHE_HOME=" + (folder / "cache").string(),
			   "TALVARO_CONTENT=content", "TALVARO_DATA=player", program, "--inspect", "--size",
			   fmt::format("{}x{}", VirtualDisplay::Width, VirtualDisplay::Height)},
			  folder, folder / "game.log")
{
}

std::vector<ScreenElement> GameDriver::Find(const std::string &selector)
{
	process.WriteLine(selector);
	const auto answer = nlohmann::json::parse(process.ReadLine());
	scene = answer["scene"];
	std::vector<ScreenElement> elements;
	for (const nlohmann::json &match : answer["matches"])
	{
		const bool isClickable = match["isClickable"]; // else its point may be anywhere, even infinite
		elements.push_back({.x = isClickable ? match.value("x", 0) : 0,
							.y = isClickable ? match.value("y", 0) : 0,
							.isClickable = isClickable,
							.texts = match.value("texts", std::vector<std::string>()),
							.isEditing = match.value("isEditing", false),
							.isDead = match.value("isDead", false),
							.right = match.value("right", 0.0f),
							.ahead = match.value("ahead", 0.0f)});
	}
	std::ranges::stable_sort(elements, {}, &ScreenElement::Distance);
	return elements;
}

std::vector<std::string> GameDriver::Texts(const std::string &selector)
{
	std::vector<std::string> texts;
	for (const ScreenElement &element : Find(selector))
		texts.insert(texts.end(), element.texts.begin(), element.texts.end());
	return texts;
}

bool GameDriver::Appears(const std::string &selector)
{
	// The X server may deliver an event just after the question that follows it, so the next frame counts too.
	return !Find(selector).empty() || !Find(selector).empty();
}

ScreenElement GameDriver::WaitFor(const std::string &selector, const std::string &text)
{
	return WaitForMatch(selector, "to show " + text, [&](const ScreenElement &e) { return e.Shows(text); });
}

void GameDriver::Click(const std::string &selector, const std::string &text)
{
	// Only once it is at the same place in two frames: a window that has just been filled may still move.
	std::set<std::pair<int, int>> seen;
	const auto isReady = [&](const ScreenElement &e)
	{ return e.isClickable && e.Shows(text) && !seen.emplace(e.x, e.y).second; };
	const ScreenElement element = WaitForMatch(selector, text + " to be clickable", isReady);
	display.Click(element.x, element.y);
}

void GameDriver::Fill(const std::string &field, const std::string &text)
{
	Click(field);
	WaitForMatch(field, "to take input", &ScreenElement::isEditing);
	display.Type(text);
	WaitForMatch(field, "to hold " + text,
				 [&](const ScreenElement &e) { return e.Shows(text) || e.Shows(std::string(text.size(), '*')); });
}

void GameDriver::Open(const std::string &window, const std::string &key)
{
	WaitUntil(window + " to open",
			  [&]
			  {
				  display.Press(key);
				  return Appears(window);
			  });
}

void GameDriver::WalkTowards(const ScreenElement &entity)
{
	const float threshold = entity.Distance() * 0.38f; // sin 22.5 degrees: the nearest of eight directions
	std::string keys;
	if (std::abs(entity.ahead) > threshold)
		keys += entity.ahead > 0.0f ? 'w' : 's';
	if (std::abs(entity.right) > threshold)
		keys += entity.right > 0.0f ? 'd' : 'a';
	HoldKeys(keys);
}

ScreenElement GameDriver::WaitForMatch(const std::string &selector, const std::string &what,
									   const std::function<bool(const ScreenElement &)> &accepts)
{
	ScreenElement found;
	WaitUntil(selector + " " + what,
			  [&]
			  {
				  const std::vector<ScreenElement> elements = Find(selector);
				  const auto match = std::ranges::find_if(elements, accepts);
				  if (match != elements.end())
					  found = *match;
				  return match != elements.end();
			  });
	return found;
}

void GameDriver::HoldKeys(const std::string &keys)
{
	for (const char key : {'w', 'a', 's', 'd'})
		if (const bool isDown = keys.find(key) != keys.npos; isDown != (heldKeys.find(key) != keys.npos))
			display.SetKey({key}, isDown);
	heldKeys = keys;
}

}
