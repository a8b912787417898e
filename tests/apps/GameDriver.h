#pragma once

#include "tests/apps/VirtualDisplay.h"

namespace Talvaro
{

// A widget or an entity, as apps/game/Inspector.h describes it.
struct ScreenElement
{
	int x = 0, y = 0;
	bool isClickable = false;
	std::vector<std::string> texts;
	bool isEditing = false;
	bool isDead = false;
	float right = 0.0f, ahead = 0.0f;

	bool Shows(const std::string &text) const; // as part of one of its texts
	float Distance() const;
};

// Runs the program `game` on the display and plays it: input goes through the X server, and `--inspect` tells what is
// on the screen. Nothing here depends on the frame rate. Whatever waits throws if the game ends or time runs out.
class GameDriver
{
public:
	// The game reads `folder`/content, and keeps its saves and its log in `folder`.
	GameDriver(VirtualDisplay &display, const std::filesystem::path &program, const std::filesystem::path &folder);

	// What matches the selector at the end of the next frame, nearest entities first.
	std::vector<ScreenElement> Find(const std::string &selector);
	std::vector<std::string> Texts(const std::string &selector); // of all matches
	const std::string &Scene() const { return scene; }           // at the last Find
	bool Appears(const std::string &selector); // whether it is there once the input so far has taken effect

	// These wait for a match, one that shows `text` if that is given.
	ScreenElement WaitFor(const std::string &selector, const std::string &text = {});
	void Click(const std::string &selector, const std::string &text = {});

	void Fill(const std::string &field, const std::string &text);
	// Presses the key again and again until the window shows.
	void Open(const std::string &window, const std::string &key);
	// Holds the movement keys that lead to the entity, until StopWalking.
	void WalkTowards(const ScreenElement &entity);
	void StopWalking() { HoldKeys({}); }

	int WaitForExit() { return process.Wait(); }

private:
	ScreenElement WaitForMatch(const std::string &selector, const std::string &what,
							   const std::function<bool(const ScreenElement &)> &accepts);
	void HoldKeys(const std::string &keys);

	VirtualDisplay &display;
	ChildProcess process;
	std::string scene;
	std::string heldKeys;
};

}
