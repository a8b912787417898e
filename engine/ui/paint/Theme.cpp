/*
 * Supplies the UI's colours, box and button styles and text metrics from built-in tables, and
 * parses the colour names and hex values used in text tags. Box and button styles are assembled
 * from small helpers once, on the first request, with one set for paper and one shared by the
 * other surfaces; after that a request is a plain lookup that returns a reference. Enum values
 * index the tables directly, so the rows must stay in the order of their enums. Colours with a
 * role go through ColorOf, which picks the shade that suits the surface.
 */
#include "engine/ui/paint/Theme.h"

#include <array>
#include <cstdlib>
#include <string>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

using Theme::ButtonVariant;
using Theme::Flat;
using Theme::Rgb;
using Theme::State;

// Being constexpr, it can also size the arrays and serve in the static_asserts below.
template <class E> constexpr std::size_t Index(E value)
{
	return static_cast<std::size_t>(value);
}

struct GradientColors
{
	unsigned top, bottom;
};

// The border width stays at BoxStyle's default of 1, so callers that want no visible border pass a
// transparent `edge`.
BoxStyle Gradient(GradientColors base, Color edge, Color light, float radius)
{
	BoxStyle fill;
	fill.top = Rgb(base.top);
	fill.bottom = Rgb(base.bottom);
	fill.edge = edge;
	fill.light = light;
	fill.radii.fill(radius);
	return fill;
}

// Takes the style by value, like WithBorder, so the caller's style is left unchanged and calls can
// be nested.
BoxStyle WithShadow(BoxStyle fill, float offset, float blur, float opacity)
{
	fill.shadowOffset = offset;
	fill.shadowBlur = blur;
	fill.shadow = opacity;
	return fill;
}

BoxStyle WithBorder(BoxStyle fill, Color edge, float border)
{
	fill.edge = edge;
	fill.border = border;
	return fill;
}

BoxStyle LargeShadow(const BoxStyle &fill)
{
	return WithShadow(fill, 10.0f, 28.0f, 0.53f);
}
BoxStyle MediumShadow(const BoxStyle &fill)
{
	return WithShadow(fill, 4.0f, 12.0f, 0.33f);
}
BoxStyle SmallShadow(const BoxStyle &fill)
{
	return WithShadow(fill, 2.0f, 3.0f, 0.27f);
}

// In both palettes `base`, `raised` and `hover` run from light to dark, while `pressed` and `slot`
// are darker at the top, which makes them look sunken.
struct SurfaceColors
{
	Color edge, light, line;
	GradientColors base, raised, hover, pressed, slot;
	unsigned sunken, track;
};

// The palettes are local statics, so the returned reference stays valid and can be held next to
// one to the other palette.
const SurfaceColors &Colors(bool isPaper)
{
	static const SurfaceColors cloth{Rgb(0x121817),
									 Rgb(0xFFFFFF, 0.11f),
									 Rgb(0x50615A),
									 {0x35433F, 0x2A3532},
									 {0x4A5B54, 0x3E4D47},
									 {0x586B63, 0x4A5B54},
									 {0x2F3C38, 0x394742},
									 {0x161D1C, 0x25302D},
									 0x1C2523,
									 0x0F1514};
	static const SurfaceColors paper{Rgb(0xB79F78),
									 Rgb(0xFFFFFF, 0.63f),
									 Rgb(0xCDBB99),
									 {0xF6EDDB, 0xECDFC6},
									 {0xFBF6EA, 0xEADBBE},
									 {0xFFFDF6, 0xF3E7CE},
									 {0xE0D0B0, 0xEADBBE},
									 {0xD6C39E, 0xE8DABD},
									 0xFFFAEE,
									 0xCDB98F};
	return isPaper ? paper : cloth;
}

// Builds one entry of the table behind Theme::Box. Some variants ignore `isPaper`: Window and
// Hotbar are cloth everywhere, and Card and FloatingCard are paper everywhere.
BoxStyle MakeBox(BoxVariant variant, bool isPaper)
{
	const SurfaceColors &c = Colors(isPaper), &cloth = Colors(false), &paper = Colors(true);
	// The common base of the slot variants, which differ from it only in the colour and width of
	// their border.
	const BoxStyle slot = Gradient(c.slot, c.edge, {0, 0, 0, 0}, 8.0f);
	switch (variant)
	{
	case BoxVariant::Window:
	{
		BoxStyle fill = LargeShadow(Gradient(cloth.base, cloth.edge, cloth.light, 12.0f));
		fill.isWoven = true;
		return fill;
	}
	case BoxVariant::Card:
		return SmallShadow(Gradient(paper.base, paper.edge, paper.light, 8.0f));
	case BoxVariant::FloatingCard:
		return LargeShadow(Gradient(paper.base, paper.edge, paper.light, 8.0f));
	case BoxVariant::Plate:
		return Flat(Rgb(0x18201E, 0.82f), 10.0f);
	case BoxVariant::Hotbar:
	{
		BoxStyle fill = MediumShadow(Gradient(cloth.base, cloth.edge, cloth.light, 12.0f));
		// Both ends of the gradient need the same alpha for an even fill. 0.88 also lies in the
		// range in which PaintContext::DrawBox collects panels.
		fill.top.a = fill.bottom.a = 0.88f;
		return fill;
	}
	case BoxVariant::Slot:
		return slot;
	case BoxVariant::SelectedSlot:
		return WithBorder(slot, Rgb(isPaper ? 0xB3884A : 0xE3C58C), 2.0f);
	case BoxVariant::InvalidSlot:
		return WithBorder(slot, Theme::ColorOf(ColorRole::Bad, isPaper ? ThemeSurface::Paper : ThemeSurface::Cloth),
						  2.0f);
	case BoxVariant::ValidSlot:
		return WithBorder(slot, Theme::ColorOf(ColorRole::Good, isPaper ? ThemeSurface::Paper : ThemeSurface::Cloth),
						  2.0f);
	case BoxVariant::Locked:
		return Flat(Rgb(0, 0.6f), 8.0f);
	case BoxVariant::Cooldown:
		return Flat(Rgb(0, 0.72f), 8.0f);
	case BoxVariant::Selected:
		return isPaper ? Gradient({0xE6D6B4, 0xDFCDA8}, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f)
					   : Gradient({0x495C54, 0x3F5049}, {0, 0, 0, 0}, cloth.light, 8.0f);
	case BoxVariant::Ring:
		// The fill is transparent, so the ring can be drawn over a box without hiding it.
		return WithBorder(Flat({0, 0, 0, 0}, 8.0f), Rgb(isPaper ? 0xB3884A : 0xE3C58C), 2.0f);
	case BoxVariant::Framed:
		return WithBorder(Flat({0, 0, 0, 0}, 8.0f), c.line, 1.0f);
	case BoxVariant::Field:
		return WithBorder(Flat(Rgb(c.sunken), 8.0f), c.edge, 1.0f);
	case BoxVariant::Key:
		return isPaper ? Gradient({0xE6D6B4, 0xE6D6B4}, paper.edge, {0, 0, 0, 0}, 5.0f)
					   : WithBorder(Flat({0, 0, 0, 0}, 5.0f), Rgb(0xBDBBA8, 0.6f), 1.0f);
	case BoxVariant::Buff:
		return WithBorder(Flat(Rgb(0x1C2523, 0.95f), 8.0f), Rgb(0x121817), 1.0f);
	case BoxVariant::Debuff:
		return WithBorder(Flat(Rgb(0x1C2523, 0.95f), 4.0f), Rgb(0xF7A397), 2.0f);
	case BoxVariant::Line:
		return Flat(c.line);
	case BoxVariant::Seam:
		return Flat(isPaper ? Rgb(0xB3884A, 0.7f) : Rgb(0xE3C58C, 0.55f), 1.0f);
	case BoxVariant::GoodStitch:
	case BoxVariant::FineStitch:
	case BoxVariant::RareStitch:
	case BoxVariant::FabledStitch:
	{
		// Indexed by the distance from GoodStitch, so the four stitch variants must stay
		// consecutive and in this order: a distance of 2 picks Rare.
		const ColorRole inks[] = {ColorRole::GoodRank, ColorRole::Fine, ColorRole::Rare, ColorRole::Fabled};
		return WithBorder(
			Flat(Theme::ColorOf(inks[Index(variant) - Index(BoxVariant::GoodStitch)], ThemeSurface::Cloth), 2.0f),
			Rgb(0x121817), 1.0f);
	}
	case BoxVariant::RibbonYou:
	case BoxVariant::RibbonPeople:
	case BoxVariant::RibbonPlaces:
	case BoxVariant::RibbonGame:
	case BoxVariant::RibbonFoes:
	{
		constexpr GradientColors ribbons[] = {{0xE9965F, 0xCB6F3A},
											  {0x7FA8D6, 0x5B87BB},
											  {0x94B872, 0x6E9250},
											  {0xCDBD9C, 0x9C8A68},
											  {0xEE978B, 0xD0705F}};
		// As with the stitches, the row is the distance from the first ribbon variant, so their
		// order in the enum must match `ribbons`.
		BoxStyle fill =
			Gradient(ribbons[Index(variant) - Index(BoxVariant::RibbonYou)], {0, 0, 0, 0}, {0, 0, 0, 0}, 2.0f);
		// Radii run clockwise from the top left, so 2 and 3 are the bottom corners. They are
		// square where the notch is cut.
		fill.radii[2] = fill.radii[3] = 0.0f;
		fill.notch = 7.0f;
		return fill;
	}
	case BoxVariant::Scrim:
		return Flat(Rgb(0x0F1514, 0.55f));
	case BoxVariant::Hp:
	case BoxVariant::Mp:
	case BoxVariant::Food:
	case BoxVariant::Water:
	case BoxVariant::Fatigue:
	case BoxVariant::Progress:
	case BoxVariant::Plain:
	case BoxVariant::Experience:
	{
		// Only the track behind a bar, the same for all eight variants. The colour that tells them
		// apart comes from BarColor.
		BoxStyle fill = Flat(Rgb(c.track), 20.0f);
		return isPaper ? WithBorder(fill, paper.edge, 1.0f) : fill;
	}
	default:
		return {};
	}
}

// Builds one entry of the table behind Theme::Button. Variants without a case of their own, such
// as Bare, get an empty style that shows nothing.
BoxStyle MakeButton(ButtonVariant variant, State state, bool isPaper)
{
	const SurfaceColors &c = Colors(isPaper);
	const Color tint = isPaper ? Rgb(0x6B4A20, 0.08f) : Rgb(0xFFFFFF, 0.05f);
	switch (variant)
	{
	case ButtonVariant::Raised:
	case ButtonVariant::Round:
	{
		if (state == State::Disabled)
			return WithBorder(Gradient(c.base, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f), c.line, 1.0f);
		if (state == State::Pressed)
			return SmallShadow(Gradient(c.pressed, c.edge, {0, 0, 0, 0}, 8.0f));
		// Disabled and Pressed have returned above, so what isn't Hover here is Normal.
		return SmallShadow(Gradient(state == State::Hover ? c.hover : c.raised, c.edge, c.light, 8.0f));
	}
	case ButtonVariant::Primary:
	{
		const Color edge = Rgb(0x7A3D18), light = Rgb(0xFFFFFF, 0.3f);
		if (state == State::Disabled)
			return WithBorder(Gradient(c.base, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f), c.line, 1.0f);
		if (state == State::Pressed)
			return SmallShadow(Gradient({0xC87039, 0xD67D45}, edge, {0, 0, 0, 0}, 8.0f));
		return SmallShadow(
			Gradient(state == State::Hover ? GradientColors{0xF8B582, 0xE8925A} : GradientColors{0xEFA169, 0xDD8148},
					 edge, light, 8.0f));
	}
	case ButtonVariant::Quiet:
		if (state == State::Hover)
			return Gradient(c.hover, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f);
		if (state == State::Pressed)
			return Gradient(c.pressed, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f);
		// Normal and Disabled look the same: there is no box until the pointer acts on the button.
		return {};
	case ButtonVariant::Tab:
	{
		BoxStyle fill = Flat(state == State::Hover || state == State::Pressed ? tint : Color{0, 0, 0, 0});
		// Only the top corners are rounded, so that the tab ends in a straight bottom edge.
		fill.radii = {8.0f, 8.0f, 0.0f, 0.0f};
		return fill;
	}
	case ButtonVariant::Entry:
		return Flat(state == State::Hover || state == State::Pressed ? tint : Color{0, 0, 0, 0}, 8.0f);
	case ButtonVariant::Menu:
	{
		// Menu entries light up as a sheet of paper on either surface, so the paper palette is
		// used regardless of `isPaper`.
		const SurfaceColors &paper = Colors(true);
		if (state == State::Normal || state == State::Disabled)
			return Flat({0, 0, 0, 0}, 8.0f);
		return SmallShadow(
			Gradient(state == State::Pressed ? paper.pressed : paper.base, paper.edge, paper.light, 8.0f));
	}
	case ButtonVariant::Slot:
	{
		const BoxStyle slot = Gradient(c.slot, c.edge, {0, 0, 0, 0}, 8.0f);
		// A disabled slot keeps its normal look.
		if (state != State::Hover && state != State::Pressed)
			return slot;
		return isPaper ? WithBorder(slot, Rgb(0x9A7E50), 1.0f)
					   : Gradient({0x2A3633, 0x3A4844}, Rgb(0x6F8178), {0, 0, 0, 0}, 8.0f);
	}
	default:
		return {};
	}
}

}

// Takes 0xRRGGBB and ignores higher bits. In 0xEFA169, red is 0xEF = 239, which becomes 239 / 255,
// or about 0.94.
Color Theme::Rgb(unsigned rgb, float opacity)
{
	const auto part = [rgb](int shift) { return static_cast<float>((rgb >> shift) & 255) / 255.0f; };
	return {part(16), part(8), part(0), opacity};
}

BoxStyle Theme::Flat(Color color, float radius)
{
	BoxStyle fill;
	fill.top = fill.bottom = color;
	fill.radii.fill(radius);
	return fill;
}

BoxStyle Theme::Mix(const BoxStyle &from, const BoxStyle &to, float weight)
{
	// A fully transparent colour takes the other's RGB, so that the fade doesn't pass through black.
	const auto mix = [weight](Color a, Color b)
	{
		if (a.a <= 0.0f)
			a = {b.r, b.g, b.b, 0.0f};
		if (b.a <= 0.0f)
			b = {a.r, a.g, a.b, 0.0f};
		return Lerp(a, b, weight);
	};
	// Radii, border width, notch, weave and the shadow's offset and blur aren't blended: they
	// switch from one style to the other at a weight of 0.5. Only the colours and the shadow's
	// opacity change smoothly.
	BoxStyle mixed = weight < 0.5f ? from : to;
	mixed.top = mix(from.top, to.top);
	mixed.bottom = mix(from.bottom, to.bottom);
	mixed.edge = mix(from.edge, to.edge);
	mixed.light = mix(from.light, to.light);
	mixed.shadow = Lerp(from.shadow, to.shadow, weight);
	return mixed;
}

const TextMetrics &Theme::Metrics(TextStyle style)
{
	// One row for each TextStyle, in the order of the enum. The assertion below catches a missing
	// row, but not two that are swapped.
	static const TextMetrics faces[] = {
		{Font::Body, 15, 22},       {Font::Bold, 15, 22},       {Font::Body, 13, 18},       {Font::Bold, 13, 18},
		{Font::Body, 12, 16},       {Font::Heading, 17, 22},    {Font::Heading, 20, 26},    {Font::Heading, 18, 24},
		{Font::Heading, 21, 28},    {Font::Heading, 56, 64},    {Font::Bold, 15, 18, 1.5f}, {Font::Bold, 12, 16, 1},
		{Font::Bold, 20, 24, 1.5f}, {Font::Bold, 14, 18, 1.2f}, {Font::Body, 13, 18, 1.2f}, {Font::Heading, 24, 30, 2},
		{Font::Heading, 34, 40, 2}, {Font::Heading, 20, 26, 2}, {Font::Heading, 26, 32, 2}, {Font::Heading, 22, 28, 2},
	};
	static_assert(std::size(faces) == Index(TextStyle::Count));
	return faces[Index(style)];
}

Color Theme::ColorOf(ColorRole colorRole, ThemeSurface surface)
{
	struct Shades
	{
		unsigned cloth, paper;
	};
	// One row for each ColorRole, in the order of the enum; here too the assertion checks only the
	// count.
	static constexpr Shades shades[] = {
		{0xF4EBDA, 0x30271F}, {0xBDBBA8, 0x685744}, {0x9BA195, 0x857459}, {0xA3CF8B, 0x3C6A2A}, {0xF7A397, 0xA3301F},
		{0xF0C868, 0x7A560A}, {0x8AD6D2, 0x1F6460}, {0x9CC7EE, 0x275D92}, {0xCDB4EC, 0x6B3F94}, {0xEFA169, 0xB35A22},
		{0x50615A, 0xCDBB99}, {0xE3C58C, 0xB3884A}, {0xFFE28C, 0x275D92}, {0x6D7D75, 0x9C8A68}, {0x1D1510, 0x1D1510},
		{0xF4EBDA, 0x30271F}, {0xA3CF8B, 0x3C6A2A}, {0x8FBFF2, 0x275D92}, {0xF0C868, 0x7A560A}, {0xF59ABF, 0x9C2A66},
	};
	static_assert(std::size(shades) == Index(ColorRole::Count));
	// Plate shares the cloth shades except for this one, which is lighter than the cloth's
	// 0xBDBBA8.
	if (surface == ThemeSurface::Plate && colorRole == ColorRole::Secondary)
		return Rgb(0xD8D3C0);
	return Rgb(surface == ThemeSurface::Paper ? shades[Index(colorRole)].paper : shades[Index(colorRole)].cloth);
}

const BoxStyle &Theme::Box(BoxVariant variant, ThemeSurface surface)
{
	// Filled on the first call. MakeBox must not call Box, as that would re-enter the
	// initialisation of this static; it takes its colours from ColorOf instead.
	static const auto boxes = []
	{
		std::array<std::array<BoxStyle, Index(BoxVariant::Count)>, 2> table;
		for (std::size_t i = 0; i < table[0].size(); ++i)
			for (std::size_t paper = 0; paper < 2; ++paper)
				table[paper][i] = MakeBox(static_cast<BoxVariant>(i), paper == 1);
		return table;
	}();
	// The comparison yields 0 or 1 as the first index, so Cloth and Plate share the first table.
	return boxes[surface == ThemeSurface::Paper][Index(variant)];
}

// Accepts only the bar variants, Hp and those that follow it in the enum, because the index is the
// distance from Hp.
Color Theme::BarColor(BoxVariant variant)
{
	static constexpr unsigned colors[] = {0xD9543F, 0x4878CE, 0xE2A93F, 0x5FC3C8,
										  0xEFE7D8, 0xEFA169, 0xEFE7D8, 0xF0C868};
	return Rgb(colors[Index(variant) - Index(BoxVariant::Hp)]);
}

const BoxStyle &Theme::Button(ButtonVariant variant, State state, ThemeSurface surface)
{
	static const auto buttons = []
	{
		// Sized by Bare, which must therefore remain the last variant, and for four states with
		// the values 0 to 3.
		std::array<std::array<std::array<BoxStyle, 4>, Index(ButtonVariant::Bare) + 1>, 2> table;
		for (std::size_t paper = 0; paper < 2; ++paper)
			for (std::size_t i = 0; i < table[0].size(); ++i)
				for (std::size_t s = 0; s < 4; ++s)
					table[paper][i][s] = MakeButton(static_cast<ButtonVariant>(i), static_cast<State>(s), paper == 1);
		return table;
	}();
	return buttons[surface == ThemeSurface::Paper][Index(variant)][Index(state)];
}

// Returns false for an unknown name or malformed value and then leaves `color` untouched, so the
// caller can set a fallback beforehand.
bool Theme::TagColor(std::string_view name, ThemeSurface surface, Color &color)
{
	struct Named
	{
		std::string_view name;
		ColorRole colorRole;
	};
	// Colour names, then hex values used in content that map to a theme colour.
	static constexpr Named known[] = {
		{"white", ColorRole::Text},     {"red", ColorRole::Bad},        {"green", ColorRole::Good},
		{"orange", ColorRole::Warn},    {"cyan", ColorRole::Party},     {"blue", ColorRole::Guild},
		{"#ffa500", ColorRole::Warn},   {"#800080", ColorRole::Socket}, {"#f4ebda", ColorRole::Common},
		{"#a3cf8b", ColorRole::Good},   {"#8fbff2", ColorRole::Fine},   {"#f0c868", ColorRole::Rare},
		{"#f59abf", ColorRole::Fabled}, {"yellow", ColorRole::Warn},    {"purple", ColorRole::Socket},
	};
	const std::string lowered = ToLower(Trim(name).substr(0, 32));
	// Splits the alpha off an eight-digit value, so that it can still match a known colour:
	// "#ffa50080" gives the key "#ffa500" and an opacity of 128 / 255. The key is a view into
	// `lowered`, which must outlive it.
	const std::string_view key =
		lowered.starts_with('#') && lowered.size() == 9 ? std::string_view(lowered).substr(0, 7) : lowered;
	const bool isHex = key.starts_with('#') && key.find_first_not_of("0123456789abcdef", 1) == key.npos;
	// Only six or eight digits are accepted, so the short form "#fff" fails.
	if (isHex && lowered.size() != 7 && lowered.size() != 9)
		return false;
	float opacity = 1.0f;
	if (isHex && lowered.size() == 9)
		opacity = static_cast<float>(std::strtoul(lowered.c_str() + 7, nullptr, 16)) / 255.0f;
	// Known colours come before the generic conversion, so "#ffa500" becomes Warn's shade for the
	// surface, 0x7A560A on paper, and skips the darkening below.
	for (const Named &entry : known)
		if (entry.name == key)
		{
			color = ColorOf(entry.colorRole, surface);
			color.a = opacity;
			return true;
		}
	if (!isHex)
		return false;
	color = Rgb(static_cast<unsigned>(std::strtoul(std::string(key.substr(1)).c_str(), nullptr, 16)), opacity);
	// Content picks its colours for dark backgrounds. On paper they keep their hue, but are darkened to stay legible.
	constexpr float maxLumaOnPaper = 0.36f;
	// One factor for all channels preserves their ratios. "#00ff00" has a luma of 0.587, so green
	// drops to 0.36 / 0.587, about 0.61. Black never gets here, which rules out a division by
	// zero.
	if (const float luma = 0.299f * color.r + 0.587f * color.g + 0.114f * color.b;
		surface == ThemeSurface::Paper && luma > maxLumaOnPaper)
		for (float *channel : {&color.r, &color.g, &color.b})
			*channel *= maxLumaOnPaper / luma;
	return true;
}

}
