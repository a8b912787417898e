#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

class Application;
class Controls;

struct Touch
{
	int finger = 0;
	TouchPhase phase = TouchPhase::Began;
	Vector2 position{0.0f, 0.0f};
	Vector2 delta{0.0f, 0.0f}; // this frame's movement
};

// What comes from a player's hands, one for each peer: App().Get<Input>(). The window feeds it, or a test; without
// either nothing is ever pressed. Positions are the game's pixels, from the bottom left of the screen (see Screen.h).
//
// What is fed waits for the next frame's input part. There it moves the widgets first, in the order of its coming; then
// the state below stays as it is for the whole frame.
class Input
{
public:
	explicit Input(Application &app);

	// --- For the window, and for tests.

	// Called at the beginning of each frame's input part, to feed what came since the last one.
	void SetSource(std::function<void()> source) { poll = std::move(source); }

	void FeedPointer(Vector2 position);
	void FeedMotion(Vector2 delta); // of the mouse itself, y up; goes on while the cursor is locked
	void FeedKey(Key key, bool isDown, bool isRepeat = false); // mouse buttons are keys too
	void FeedWheel(Vector2 notches);                           // y up, x right
	void FeedText(std::string utf8);                           // typed letters, finished syllables
	// The syllable being put together, empty when there is none; `caret` in letters from its beginning.
	void FeedComposition(std::string utf8, int caret);
	void FeedTouch(int finger, TouchPhase phase, Vector2 position);
	void FeedFocusLost(); // all keys go up, and what is being dragged is let go

	// What the window should do about it; it looks once a frame.
	bool isCursorLocked = false; // kept in the middle, only FeedMotion tells of it
	bool isCursorVisible = true;
	Cursor cursor = Cursor::Arrow;
	bool wantsText = false;           // a text field is being edited: show a keyboard on the screen, compose syllables
	Vector2 textPosition{0.0f, 0.0f}; // lower left of the caret, for the list of candidates
	float textHeight = 0.0f;
	// The system's clipboard; without them the peer has one of its own.
	std::function<std::string()> readClipboard;
	std::function<void(const std::string &)> writeClipboard;

	// --- For the game.

	bool IsHeld(Key key) const;
	bool WentDown(Key key) const; // in this frame
	bool WentUp(Key key) const;
	bool AnyKeyWentDown() const { return !wentDown.empty(); }

	// Where the pointer is, or the first finger.
	Vector2 PointerPosition() const { return pointer; }
	Vector2 Wheel() const { return wheel; } // this frame's notches
	const std::vector<Touch> &Touches() const { return touches; }

	// Buttons and axes by the names of content/ui/Controls.json. A name that is not there reads false, or 0.
	bool IsButtonHeld(std::string_view name) const;
	bool ButtonWentDown(std::string_view name) const;
	bool ButtonWentUp(std::string_view name) const;
	float Axis(std::string_view name) const;    // keys swing it smoothly from -1 to 1
	float RawAxis(std::string_view name) const; // at once

	std::string Clipboard() const;
	void SetClipboard(const std::string &text);

	// One step of what was fed.
	struct Step
	{
		enum class Kind : unsigned char
		{
			Pointer,
			Motion,
			Key,
			Wheel,
			Text,
			Composition,
			Touch,
			FocusLost,
		};
		Kind kind{};
		Key key = Key::None;
		bool isDown = false, isRepeat = false;
		TouchPhase phase{};
		int number = 0; // finger, or caret
		Vector2 place{0.0f, 0.0f};
		std::string text;
	};
	// Hears each step when its frame takes it, before the state below knows of it. True keeps it from the game: the
	// widgets listen here, and take the keys that move the focus.
	std::function<bool(const Step &)> onStep;

private:
	void Take();
	void TakeStep(const Step &step);
	void UpdateAxes();
	const Controls *Table() const;
	bool AnyOf(std::string_view name, const std::vector<Key> &among) const;

	Application &app;
	std::function<void()> poll;
	std::vector<Step> steps;
	std::vector<Key> held, wentDown, wentUp;
	std::vector<Touch> touches;
	mutable const Controls *table = nullptr;
	std::map<std::string, float, std::less<>> smoothed; // axes
	Vector2 pointer{-1.0f, -1.0f}, motion{0.0f, 0.0f}, wheel{0.0f, 0.0f};
	std::string ownClipboard;
};

}
