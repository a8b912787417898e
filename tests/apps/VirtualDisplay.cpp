#include "tests/apps/VirtualDisplay.h"

#include <cctype>
#include <csignal>
#include <fstream>
#include <stdexcept>

#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <fmt/core.h>

namespace Talvaro
{

VirtualDisplay::VirtualDisplay(const std::filesystem::path &folder)
	// With -displayfd the server picks the number itself, and prints it once it accepts clients.
	: server({"Xvfb", "-displayfd", "1", "-nolisten", "tcp", "-noreset", "-screen", "0",
			  fmt::format("{}x{}x24", Width, Height)},
			 folder, folder / "Xvfb.log"),
	  name(":" + server.ReadLine()), display(XOpenDisplay(name.c_str()))
{
	if (!display)
		throw std::runtime_error("Can't open the display " + name);
}

VirtualDisplay::~VirtualDisplay()
{
	XCloseDisplay(display);
	server.Signal(SIGTERM); // lets it remove its socket
	server.Wait();
}

void VirtualDisplay::Click(int x, int y)
{
	XTestFakeMotionEvent(display, 0, x, y, CurrentTime);
	XTestFakeButtonEvent(display, Button1, True, CurrentTime);
	XTestFakeButtonEvent(display, Button1, False, CurrentTime);
	XSync(display, False);
}

void VirtualDisplay::SetButton(bool isDown)
{
	XTestFakeButtonEvent(display, Button1, isDown, CurrentTime);
	XSync(display, False);
}

void VirtualDisplay::Press(const std::string &key)
{
	QueueKey(key, true);
	SetKey(key, false);
}

void VirtualDisplay::SetKey(const std::string &key, bool isDown)
{
	QueueKey(key, isDown);
	XSync(display, False);
}

void VirtualDisplay::Type(const std::string &text)
{
	for (const char letter : text)
	{
		if (std::isupper(letter))
			QueueKey("Shift_L", true);
		Press({letter});
		if (std::isupper(letter))
			SetKey("Shift_L", false);
	}
}

void VirtualDisplay::SaveScreenshot(const std::filesystem::path &file)
{
	XImage *image = XGetImage(display, DefaultRootWindow(display), 0, 0, Width, Height, AllPlanes, ZPixmap);
	std::ofstream stream(file, std::ios::binary);
	stream << fmt::format("P6 {} {} 255\n", Width, Height);
	for (int y = 0; y < Height; ++y)
		for (int x = 0; x < Width; ++x)
			for (const int shift : {16, 8, 0})
				stream.put(static_cast<char>(XGetPixel(image, x, y) >> shift));
	XDestroyImage(image);
}

void VirtualDisplay::QueueKey(const std::string &key, bool isDown)
{
	XTestFakeKeyEvent(display, XKeysymToKeycode(display, XStringToKeysym(key.c_str())), isDown, CurrentTime);
}

}
