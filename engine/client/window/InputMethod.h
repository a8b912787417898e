#pragma once

#include <array>
#include <string>

struct DBusConnection;
struct SDL_SysWMmsg;

namespace Talvaro
{

class Input;

// A client of the desktop's input method, ibus or fcitx, which composes syllables from keys. SDL 2 has one as well, but
// that loses the keys that ibus hands back, and reports what was composed only after all keys of the frame.
class InputMethod
{
public:
	explicit InputMethod(Input &input);
	~InputMethod();
	InputMethod(const InputMethod &) = delete;
	InputMethod &operator=(const InputMethod &) = delete;

	std::array<int, 4> caret{}; // x, y, width and height on the screen, for lists of candidates

	void SetFocus(bool value); // while the player types, but not in a masked field
	void Reset();              // drops what is being composed
	// For an event of X: feeds what the key composes. Returns true if the input method keeps the key.
	bool HandleKey(const SDL_SysWMmsg &message);
	// Feeds what was composed, also without a key, such as a word chosen with the mouse. Returns true if the last key
	// was handed back.
	bool Update();

private:
	// Returns the reply if that is a bool.
	template <class... A> bool Call(const char *method, const A &...arguments);

	Input &input;
	DBusConnection *bus;
	std::string context;     // the object path of the input context, empty without an input method
	std::string composition; // what the edited field shows of it
	bool isFcitx4 = false, hasFocus = false;
};

}
