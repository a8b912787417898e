#pragma once

#include "tests/apps/ChildProcess.h"

struct _XDisplay;

namespace Talvaro
{

// An Xvfb server on a free display number, with a mouse and a keyboard (XTEST). A press and its release are sent
// together, so a stall of this process can't turn a click into a hold or make a key repeat.
class VirtualDisplay
{
public:
	// The smallest window that shows the whole user interface.
	static constexpr int Width = 512, Height = 300;

	explicit VirtualDisplay(const std::filesystem::path &folder);
	~VirtualDisplay();

	const std::string &Name() const { return name; } // for DISPLAY

	void Click(int x, int y);
	void SetButton(bool isDown); // of the mouse
	// Keys go by the names of X keysyms: "i", "Escape".
	void Press(const std::string &key);
	void SetKey(const std::string &key, bool isDown);
	void Type(const std::string &text); // letters and digits

	void SaveScreenshot(const std::filesystem::path &file); // as PPM

private:
	void QueueKey(const std::string &key, bool isDown);

	ChildProcess server;
	std::string name;
	_XDisplay *display = nullptr;
};

}
