#pragma once

namespace Talvaro
{

// The window's size in pixels, one for each peer: app.Get<Screen>(). Without a window it is what a test sets.
struct Screen
{
	int width = 1280, height = 720;
};

}
