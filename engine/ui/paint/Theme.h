#pragma once

#include <string_view>

#include "engine/core/math/Maths.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/text/Font.h"

// All colours, text styles and box styles of the UI. Content refers to them by name; the actual colours depend on the
// surface that a widget is painted on.
namespace Talvaro
{

// The kind of background behind a widget.
enum class ThemeSurface
{
	Cloth, // interactive panels: windows, slots, lists
	Paper, // text panels: cards
	Plate, // drawn directly over the scene
};

// A semantic colour, resolved per surface.
enum class ColorRole
{
	Text,
	Secondary, // labels and hints
	Disabled,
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
	Faint,  // the symbol in an empty slot
	Dark,   // on ribbons and primary buttons
	Common, // item rarities, from here on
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
	Person, // character name on a HUD plate
	Title,  // of a window
	Game,   // the name of the game
	Amount, // outlined, for use over pictures
	Time,
	Seconds,
	Name, // drawn directly over the scene
	Second,
	Hit,
	Critical,
	Blocked, // and missed
	Hurt,    // the player's own loss
	Recovered,
	Count,
};

enum class BoxVariant
{
	None,
	Window,
	Card,
	FloatingCard, // a card outside a window, with a large shadow
	Plate,
	Hotbar,
	Slot,
	SelectedSlot,
	InvalidSlot,
	ValidSlot,
	Locked,   // over a slot
	Cooldown, // over a slot, filled from the bottom
	Selected, // background of a selected list entry
	Ring,     // outline over a selected slot
	Framed,   // outline of an empty placeholder
	Field,
	Key, // key cap in a prompt
	Buff,
	Debuff,
	Line,
	Seam,
	GoodStitch, // rarity marks on slots
	FineStitch,
	RareStitch,
	FabledStitch,
	RibbonYou, // holds a symbol or level: 28 x 44, overhanging the top edge by 5
	RibbonPeople,
	RibbonPlaces, // and crafting
	RibbonGame,   // and settings
	RibbonFoes,
	Scrim, // darkens the whole screen
	// Progress bars: a track, filled according to Image::fill.
	Hp,
	Mp,
	Food,
	Water,
	Fatigue,
	Progress, // casting, crafting, loading
	Plain,
	Experience, // segmented
	Count,
};

struct TextMetrics
{
	Font font = Font::Body;
	float size = 15.0f, line = 22.0f, outline = 0.0f;
};

namespace Theme
{
const TextMetrics &Metrics(TextStyle style);
Color ColorOf(ColorRole colorRole, ThemeSurface surface);
const BoxStyle &Box(BoxVariant variant, ThemeSurface surface);
inline bool IsBar(BoxVariant variant)
{
	return variant >= BoxVariant::Hp;
}
Color BarColor(BoxVariant variant);

// Resolves the value of a colour tag: a name, "#RRGGBB" or "#RRGGBBAA". Colours known to the theme are adapted to the
// surface, others are darkened on paper. Returns false for anything else.
bool TagColor(std::string_view name, ThemeSurface surface, Color &color);

enum class ButtonVariant
{
	Raised,
	Primary, // the default action; one per window
	Quiet,   // no background unless hovered
	Tab,
	Entry, // of a list
	Menu,  // home screen item: shows a card while hovered
	Slot,  // of an item
	Round, // touch controls
	Bare,  // paints nothing, for custom visuals
};
enum class State
{
	Normal,
	Hover,
	Pressed,
	Disabled,
};
const BoxStyle &Button(ButtonVariant variant, State state, ThemeSurface surface);

BoxStyle Flat(Color color, float radius = 0.0f);
BoxStyle Mix(const BoxStyle &from, const BoxStyle &to, float weight); // 0 gives `from`, 1 gives `to`
Color Rgb(unsigned rgb, float opacity = 1.0f);

inline constexpr float ControlHeight = 36.0f, EntryHeight = 44.0f, SlotSize = 52.0f;
// 44 pixels, a fingertip, of a phone with 844x390: the UI has 960x443 there.
inline constexpr float TouchHeight = 50.0f;
inline constexpr float TooltipDelay = 0.35f;
}

using Theme::ButtonVariant;

}
