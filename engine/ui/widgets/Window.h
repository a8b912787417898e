#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/text/Text.h"

namespace Talvaro
{

// What a window is about; colours its ribbon.
enum class Ribbon
{
	None,
	You,
	People,
	Places, // and making
	Game,   // and settings
	Foes,
};

// Panels that know how to hide themselves: the window's close button asks the one on its own object.
struct IHideable
{
	virtual void Hide() = 0;
};

// A window of cloth. Its title is the Text of the same object; its children stand in a column, or as a layout of the
// same object says. It is as high as its content up to 512, then the ScrollView in it gives way; it always fits the
// screen, is dragged by its title and remembers where.
//   "Window": {"ribbon": "People", "symbol": "People"}, "Text": "Friends", "children": {...}
class Window : public Column, public IDrag
{
public:
	static void Describe(ClassInfo<Window> &c);
	Window();

	// Hides the panel of the same object; without one, switches the object off.
	void Close();
	Event<> onClose; // afterwards

	bool IsQuestion() const { return isQuestion; }
	void Raise(); // above the others

	void OnCreate() override;
	bool TakesDrag(const PointerEvent &event) override; // by the title
	void OnBeginDrag(const PointerEvent &event) override;
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

	bool IsOnlyDefault() const override { return true; }
	int Depth() const override { return 0; }
	Insets Padding() const override;
	Vector2 LeastSize() const override;
	bool Frame(Vector2 size, Material material, TextFrame &frame) const override;
	void Paint(Brush &brush, Vector2 size) override;
	Material Surface(Material below) const override { return Material::Cloth; }
	// Where it opens, and how it keeps to the screen.
	Area PutOnScreen(Vector2 wish, Vector2 screen) const;

	float width = 344.0f; // 344 for a list, 480, 653 for two columns
	float most = 512.0f;  // height

protected:
	Ribbon ribbon = Ribbon::None;
	Talvaro::Symbol *symbol = nullptr;
	bool canClose = true;
	// Asks something: return presses its primary button, escape closes it.
	bool isQuestion = false;

private:
	std::string MemoryKey() const; // among the preferences

	bool wasDragged = false;
	Vector2 corner{0.0f, 0.0f}; // upper left, after it was dragged
};

// A card of paper. Its Text is its title. By itself it stands in the middle or, with the anchor Beside, next to its
// parent.
class Card : public Column
{
public:
	static void Describe(ClassInfo<Card> &c);
	Card();

	bool IsQuestion() const { return isQuestion; }

	bool IsOnlyDefault() const override { return true; }
	int Depth() const override { return 0; }
	Insets Padding() const override;
	Vector2 LeastSize() const override { return {width, 0.0f}; }
	bool Frame(Vector2 size, Material material, TextFrame &frame) const override;
	void Paint(Brush &brush, Vector2 size) override;
	Material Surface(Material below) const override { return Material::Paper; }

	float width = 0.0f; // at least; 300 beside a window, 352 for questions
	bool isFree = true; // a far shadow; false inside a window
	bool hasSeam = true;
	bool isQuestion = false; // return presses its primary button, escape the other one

private:
	bool HasTitle() const;
};

// Explains its object after the pointer rested on it for a moment. The first line is bold.
class Tooltip : public Widget
{
public:
	static void Describe(ClassInfo<Tooltip> &c);
	Tooltip() { catchesPointer = false; }

	std::string text;
};

}
