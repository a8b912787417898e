#pragma once

#include <memory>
#include <string>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class Application;

// A peer's presentation layer: window, scene and UI rendering, audio and input. If a display, audio device, font or
// shader is missing, it logs one warning and continues without. At most one per process; destroy it before its
// Application.
class Client final : public Object
{
public:
	struct Settings
	{
		std::string title = "Talvaro";
		int width = 0, height = 0; // physical pixels; 0: 1280x720, times the desktop's scale
		float scale = 0.0f;        // physical pixels per logical pixel; 0: from the display's DPI
		int antialias = -1;        // MSAA samples; negative: automatic
		bool isFullScreen = false;
		bool hasSound = true;
	};

	Client(Application &app, const Settings &settings);
	~Client() override;

	bool HasWindow() const { return window != nullptr; }
	// Without a window, there may still be a display: one that lacks what the log names.
	bool HasDisplay() const { return hasDisplay; }
	// Saves the window's contents in the format given by the file extension. Returns false on failure.
	bool SaveScreenshot(const std::string &file);

	struct FrameStats
	{
		float milliseconds = 0.0f; // per frame, exponential moving average
		std::size_t triangles = 0, drawCalls = 0;
	};
	FrameStats Stats() const { return stats; }

private:
	void UpdateScreenSize(); // from the window size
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
	bool hasDisplay = false;
	FrameStats stats;
};

}
