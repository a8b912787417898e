#pragma once

namespace Talvaro
{

// What the player sees, one for each peer: app.Get<Screen>(). All positions and sizes of the game are in its pixels; on
// a dense display each covers several of the display's own. Without a window it is what a test sets.
struct Screen
{
	int width = 1280, height = 720;
	float scale = 1.0f;       // pixels of the display for one of the game
	float playerScale = 1.0f; // the player's own choice, 0.9 to 1.5: written by the settings, heeded by the window
};

}
