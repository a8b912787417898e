#pragma once

#include <memory>
#include <string>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class Application;

// The player's side of a peer: a window that shows its scene and widgets, its sound, and what the player's hands do.
// Without a display, a sound device, a font or a shader it says so once and goes on with what is left.
// One at a time in a process; it goes before its peer.
class Client final : public Object
{
public:
	struct Settings
	{
		std::string title = "Talvaro";
		int width = 1280, height = 720; // pixels of the display
		float scale = 0.0f;             // pixels of the display for one of the game; 0: as the display says
		int antialias = -1;             // samples a pixel; below 0: as many as the display is good for
		bool isFullScreen = false;
		bool hasSound = true;
	};

	Client(Application &app, const Settings &settings);
	~Client() override;

	bool HasWindow() const { return window != nullptr; }
	// What the window shows, as a file whose ending says its kind. False without a window.
	bool SavePicture(const std::string &file);

	struct Cost
	{
		float milliseconds = 0.0f; // a frame, on average over the last ones
		std::size_t triangles = 0, drawCalls = 0;
	};
	Cost Drawing() const { return cost; }

private:
	void Fit(); // the screen to the window
	void Draw();

	Application &app;
	const Settings settings;
	std::unique_ptr<class GameWindow> window;
	std::unique_ptr<class Graphics> graphics;
	std::unique_ptr<class SceneView> scene;
	std::unique_ptr<class ScreenPainter> painter;
	std::unique_ptr<class SoundPlayer> sounds;
	int width = 0, height = 0;
	float playerScale = 0.0f;
	Cost cost;
};

}
