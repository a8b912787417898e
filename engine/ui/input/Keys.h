#pragma once

namespace Talvaro
{

// Keyboard keys, named after the US layout, and mouse buttons. Content files use the same names.
// clang-format off
enum class Key : unsigned char
{
	None,
	A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
	Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
	F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
	Return, Escape, Backspace, Tab, Space,
	Left, Right, Up, Down, Home, End, PageUp, PageDown, Insert, Delete,
	LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt, LeftSuper, RightSuper, CapsLock, Menu,
	Minus, Equals, LeftBracket, RightBracket, Backslash, Semicolon, Quote, Backquote, Comma, Period, Slash,
	Keypad0, Keypad1, Keypad2, Keypad3, Keypad4, Keypad5, Keypad6, Keypad7, Keypad8, Keypad9,
	KeypadPeriod, KeypadDivide, KeypadMultiply, KeypadMinus, KeypadPlus, KeypadEnter,
	PrintScreen, ScrollLock, Pause, NumLock,
	MouseLeft, MouseRight, MouseMiddle, Mouse4, Mouse5,
	Count,
};
// clang-format on

enum class TouchPhase : unsigned char
{
	Began,
	Moved,
	Stationary,
	Ended,
};

enum class Cursor : unsigned char
{
	Arrow,
	Text,
	Hand,
};

}
