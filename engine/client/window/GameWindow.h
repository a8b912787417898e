#pragma once

#include <string>

struct SDL_Window;
struct SDL_Cursor;

namespace Talvaro
{

class Application;
class Input;

// The window of a peer: its size, and everything that the player's hands do in it.
class GameWindow
{
public:
	// Throws a text for people when there is no display.
	GameWindow(Application &app, const std::string &title, int width, int height, bool isFullScreen);
	~GameWindow();
	GameWindow(const GameWindow &) = delete;
	GameWindow &operator=(const GameWindow &) = delete;

	int Width() const { return width; } // pixels of the display
	int Height() const { return height; }
	float DisplayScale() const; // what the system says of its display's density
	unsigned long Handle() const;
	void SetCursor(); // as the game wishes

	// Hands all that has happened to the peer's input.
	void Poll();
	bool IsVisible() const;

private:
	Application &app;
	Input &input;
	SDL_Window *window = nullptr;
	SDL_Cursor *cursors[3] = {};
	int width, height;
	int cursor = 0;
	bool isLocked = false, isComposing = false;
};

}
