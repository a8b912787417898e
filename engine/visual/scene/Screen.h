#pragma once

namespace Talvaro
{

// A peer's screen: app.Get<Screen>(). The game works in logical pixels, which cover several physical ones on a high-DPI
// display. Without a window, tests set the values.
struct Screen
{
	int width = 1280, height = 720;
	float scale = 1.0f;       // physical pixels per logical pixel
	float playerScale = 1.0f; // the player's UI scale setting, 0.9 to 1.5
};

}
