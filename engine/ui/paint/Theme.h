#pragma once

#include <string_view>

#include "engine/core/math/Maths.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/text/Font.h"

// How everything looks, in one place. A window file only names what is said here; colours follow from the material that
// a widget lies on.
namespace Talvaro
{

enum class Material
{
	Cloth, // what is handled: windows, slots, lists
	Paper, // what is read: cards
	Plate, // over the world
};

// A colour by its meaning.
enum class Ink
{
	Text,
	Soft, // labels and hints
	Off,
	Good,
	Bad,
	Warn,
	Party,
	Guild,
	Socket,
	Primary,
	Line,
	Thread,
	Focus,
	Faint,  // the symbol of an empty place
	Dark,   // on ribbons and primary buttons
	Common, // ranks of items
	GoodRank,
	Fine,
	Rare,
	Fabled,
	Count,
};

enum class TextStyle
{
	Body,
	Bold,
	Small,
	SmallBold,
	Key,
	Heading,
	Card,   // title of a card
	Person, // name on a plate
	Title,  // of a window
	Game,   // the name of the game
	Amount, // over pictures: with a dark outline
	Time,
	Seconds,
	Name, // over the world
	Second,
	Hit,
	Critical,
	Blocked, // and missed
	Hurt,    // the player's own loss
	Recovered,
	Count,
};

enum class BoxLook
{
	None,
	Window,
	Card,
	FreeCard, // a card that stands by itself, with a far shadow
	Plate,
	Belt,
	Slot,
	ChosenSlot,
	RefusedSlot,
	FittingSlot,
	Locked,  // over a slot
	Cooling, // over a slot, from below
	Chosen,  // a selected list entry, below what it shows
	Ring,    // a selected slot, above what it shows
	Framed,  // a place for something new: a line around it
	Field,
	Key, // the key that does something
	Buff,
	Harm,
	Line,
	Seam,
	GoodStitch, // ranks, on slots
	FineStitch,
	RareStitch,
	FabledStitch,
	RibbonYou, // with a symbol or a level: 28 by 44, its upper end 5 above the plate's edge
	RibbonPeople,
	RibbonPlaces, // and making
	RibbonGame,   // and settings
	RibbonFoes,
	Veil, // over the whole screen
	// Bars: a track, and the part that Image::fill says.
	Hp,
	Mp,
	Food,
	Water,
	Fatigue,
	Work, // casting, crafting, loading
	Plain,
	Experience, // stitches
	Count,
};

struct TypeFace
{
	Font font = Font::Body;
	float size = 15.0f, line = 22.0f, outline = 0.0f;
};

namespace Theme
{
const TypeFace &Face(TextStyle style);
Color Of(Ink ink, Material material);
const BoxStyle &Box(BoxLook look, Material material);
inline bool IsBar(BoxLook look)
{
	return look >= BoxLook::Hp;
}
Color BarColor(BoxLook look);

// The colour that a tag in a text names: a word, or "#RRGGBB" with or without opacity. Colours that this theme knows in
// another shade for the material take that one. False for anything else.
bool TagColor(std::string_view name, Material material, Color &color);

enum class ButtonLook
{
	Raised,
	Primary, // the one thing that is clearly next: one in a window
	Quiet,   // no fill until the pointer is over it
	Tab,
	Entry, // of a list
	Menu,  // of the home screen: a card where the pointer is
	Slot,  // of an item
	Round, // of a phone's controls
	Bare,  // paints nothing: for areas that have a look of their own
};
enum class State
{
	Ready,
	Hover,
	Pressed,
	Off,
};
const BoxStyle &Button(ButtonLook look, State state, Material material);

BoxStyle Flat(Color color, float radius = 0.0f);
BoxStyle Mix(const BoxStyle &from, const BoxStyle &to, float share); // of the second one
Color Rgb(unsigned rgb, float opacity = 1.0f);

inline constexpr float ControlHeight = 36.0f, EntryHeight = 44.0f, TouchHeight = 44.0f, SlotSize = 52.0f;
inline constexpr float TooltipDelay = 0.35f;
}

using Theme::ButtonLook;

}
