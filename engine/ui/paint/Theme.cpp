#include "engine/ui/paint/Theme.h"

#include <array>
#include <cstdlib>
#include <string>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

using Theme::ButtonLook;
using Theme::Flat;
using Theme::Rgb;
using Theme::State;

template <class E> constexpr std::size_t Index(E value)
{
	return static_cast<std::size_t>(value);
}

struct Surface
{
	unsigned top, bottom;
};

BoxStyle Gradient(Surface surface, Color edge, Color light, float radius)
{
	BoxStyle fill;
	fill.top = Rgb(surface.top);
	fill.bottom = Rgb(surface.bottom);
	fill.edge = edge;
	fill.light = light;
	fill.radii.fill(radius);
	return fill;
}

BoxStyle Shadowed(BoxStyle fill, float drop, float blur, float opacity)
{
	fill.shadowDrop = drop;
	fill.shadowBlur = blur;
	fill.shadow = opacity;
	return fill;
}

BoxStyle Edged(BoxStyle fill, Color edge, float border)
{
	fill.edge = edge;
	fill.border = border;
	return fill;
}

BoxStyle Far(const BoxStyle &fill)
{
	return Shadowed(fill, 10.0f, 28.0f, 0.53f);
}
BoxStyle Near(const BoxStyle &fill)
{
	return Shadowed(fill, 4.0f, 12.0f, 0.33f);
}
BoxStyle Tight(const BoxStyle &fill)
{
	return Shadowed(fill, 2.0f, 3.0f, 0.27f);
}

struct MaterialColors
{
	Color edge, light, line;
	Surface surface, raised, hover, pressed, slot;
	unsigned sunken, track;
};

const MaterialColors &Colors(bool isPaper)
{
	static const MaterialColors cloth{Rgb(0x121817),
									  Rgb(0xFFFFFF, 0.11f),
									  Rgb(0x50615A),
									  {0x35433F, 0x2A3532},
									  {0x4A5B54, 0x3E4D47},
									  {0x586B63, 0x4A5B54},
									  {0x2F3C38, 0x394742},
									  {0x161D1C, 0x25302D},
									  0x1C2523,
									  0x0F1514};
	static const MaterialColors paper{Rgb(0xB79F78),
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

BoxStyle MakeBox(BoxLook look, bool isPaper)
{
	const MaterialColors &c = Colors(isPaper), &cloth = Colors(false), &paper = Colors(true);
	const BoxStyle slot = Gradient(c.slot, c.edge, {0, 0, 0, 0}, 8.0f);
	switch (look)
	{
	case BoxLook::Window:
	{
		BoxStyle fill = Far(Gradient(cloth.surface, cloth.edge, cloth.light, 12.0f));
		fill.isWoven = true;
		return fill;
	}
	case BoxLook::Card:
		return Tight(Gradient(paper.surface, paper.edge, paper.light, 8.0f));
	case BoxLook::FreeCard:
		return Far(Gradient(paper.surface, paper.edge, paper.light, 8.0f));
	case BoxLook::Plate:
		return Flat(Rgb(0x18201E, 0.82f), 10.0f);
	case BoxLook::Belt:
	{
		BoxStyle fill = Near(Gradient(cloth.surface, cloth.edge, cloth.light, 12.0f));
		fill.top.a = fill.bottom.a = 0.88f;
		return fill;
	}
	case BoxLook::Slot:
		return slot;
	case BoxLook::ChosenSlot:
		return Edged(slot, Rgb(isPaper ? 0xB3884A : 0xE3C58C), 2.0f);
	case BoxLook::RefusedSlot:
		return Edged(slot, Theme::Of(Ink::Bad, isPaper ? Material::Paper : Material::Cloth), 2.0f);
	case BoxLook::FittingSlot:
		return Edged(slot, Theme::Of(Ink::Good, isPaper ? Material::Paper : Material::Cloth), 2.0f);
	case BoxLook::Locked:
		return Flat(Rgb(0, 0.6f), 8.0f);
	case BoxLook::Cooling:
		return Flat(Rgb(0, 0.72f), 8.0f);
	case BoxLook::Chosen:
		return isPaper ? Gradient({0xE6D6B4, 0xDFCDA8}, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f)
					   : Gradient({0x495C54, 0x3F5049}, {0, 0, 0, 0}, cloth.light, 8.0f);
	case BoxLook::Ring:
		return Edged(Flat({0, 0, 0, 0}, 8.0f), Rgb(isPaper ? 0xB3884A : 0xE3C58C), 2.0f);
	case BoxLook::Framed:
		return Edged(Flat({0, 0, 0, 0}, 8.0f), c.line, 1.0f);
	case BoxLook::Field:
		return Edged(Flat(Rgb(c.sunken), 8.0f), c.edge, 1.0f);
	case BoxLook::Key:
		return isPaper ? Gradient({0xE6D6B4, 0xE6D6B4}, paper.edge, {0, 0, 0, 0}, 5.0f)
					   : Edged(Flat({0, 0, 0, 0}, 5.0f), Rgb(0xBDBBA8, 0.6f), 1.0f);
	case BoxLook::Buff:
		return Edged(Flat(Rgb(0x1C2523, 0.95f), 8.0f), Rgb(0x121817), 1.0f);
	case BoxLook::Harm:
		return Edged(Flat(Rgb(0x1C2523, 0.95f), 4.0f), Rgb(0xF7A397), 2.0f);
	case BoxLook::Line:
		return Flat(c.line);
	case BoxLook::Seam:
		return Flat(isPaper ? Rgb(0xB3884A, 0.7f) : Rgb(0xE3C58C, 0.55f), 1.0f);
	case BoxLook::GoodStitch:
	case BoxLook::FineStitch:
	case BoxLook::RareStitch:
	case BoxLook::FabledStitch:
	{
		const Ink inks[] = {Ink::GoodRank, Ink::Fine, Ink::Rare, Ink::Fabled};
		return Edged(Flat(Theme::Of(inks[Index(look) - Index(BoxLook::GoodStitch)], Material::Cloth), 2.0f),
					 Rgb(0x121817), 1.0f);
	}
	case BoxLook::RibbonYou:
	case BoxLook::RibbonPeople:
	case BoxLook::RibbonPlaces:
	case BoxLook::RibbonGame:
	case BoxLook::RibbonFoes:
	{
		constexpr Surface ribbons[] = {{0xE9965F, 0xCB6F3A},
									   {0x7FA8D6, 0x5B87BB},
									   {0x94B872, 0x6E9250},
									   {0xCDBD9C, 0x9C8A68},
									   {0xEE978B, 0xD0705F}};
		BoxStyle fill = Gradient(ribbons[Index(look) - Index(BoxLook::RibbonYou)], {0, 0, 0, 0}, {0, 0, 0, 0}, 2.0f);
		fill.radii[2] = fill.radii[3] = 0.0f;
		fill.notch = 7.0f;
		return fill;
	}
	case BoxLook::Veil:
		return Flat(Rgb(0x0F1514));
	case BoxLook::Hp:
	case BoxLook::Mp:
	case BoxLook::Food:
	case BoxLook::Water:
	case BoxLook::Fatigue:
	case BoxLook::Work:
	case BoxLook::Plain:
	case BoxLook::Experience:
	{
		BoxStyle fill = Flat(Rgb(c.track), 20.0f);
		return isPaper ? Edged(fill, paper.edge, 1.0f) : fill;
	}
	default:
		return {};
	}
}

BoxStyle MakeButton(ButtonLook look, State state, bool isPaper)
{
	const MaterialColors &c = Colors(isPaper);
	const Color white = isPaper ? Rgb(0x6B4A20, 0.08f) : Rgb(0xFFFFFF, 0.05f);
	switch (look)
	{
	case ButtonLook::Raised:
	case ButtonLook::Round:
	{
		if (state == State::Off)
			return Edged(Gradient(c.surface, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f), c.line, 1.0f);
		if (state == State::Pressed)
			return Tight(Gradient(c.pressed, c.edge, {0, 0, 0, 0}, 8.0f));
		return Tight(Gradient(state == State::Hover ? c.hover : c.raised, c.edge, c.light, 8.0f));
	}
	case ButtonLook::Primary:
	{
		const Color edge = Rgb(0x7A3D18), light = Rgb(0xFFFFFF, 0.3f);
		if (state == State::Off)
			return Edged(Gradient(c.surface, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f), c.line, 1.0f);
		if (state == State::Pressed)
			return Tight(Gradient({0xC87039, 0xD67D45}, edge, {0, 0, 0, 0}, 8.0f));
		return Tight(Gradient(state == State::Hover ? Surface{0xF8B582, 0xE8925A} : Surface{0xEFA169, 0xDD8148}, edge,
							  light, 8.0f));
	}
	case ButtonLook::Quiet:
		if (state == State::Hover)
			return Gradient(c.hover, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f);
		if (state == State::Pressed)
			return Gradient(c.pressed, {0, 0, 0, 0}, {0, 0, 0, 0}, 8.0f);
		return {};
	case ButtonLook::Tab:
	{
		BoxStyle fill = Flat(state == State::Hover || state == State::Pressed ? white : Color{0, 0, 0, 0});
		fill.radii = {8.0f, 8.0f, 0.0f, 0.0f};
		return fill;
	}
	case ButtonLook::Entry:
		return Flat(state == State::Hover || state == State::Pressed ? white : Color{0, 0, 0, 0}, 8.0f);
	case ButtonLook::Menu:
	{
		const MaterialColors &paper = Colors(true);
		if (state == State::Ready || state == State::Off)
			return Flat({0, 0, 0, 0}, 8.0f);
		return Tight(Gradient(state == State::Pressed ? paper.pressed : paper.surface, paper.edge, paper.light, 8.0f));
	}
	case ButtonLook::Slot:
	{
		const BoxStyle slot = Gradient(c.slot, c.edge, {0, 0, 0, 0}, 8.0f);
		if (state != State::Hover && state != State::Pressed)
			return slot;
		return isPaper ? Edged(slot, Rgb(0x9A7E50), 1.0f)
					   : Gradient({0x2A3633, 0x3A4844}, Rgb(0x6F8178), {0, 0, 0, 0}, 8.0f);
	}
	default:
		return {};
	}
}

}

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

BoxStyle Theme::Mix(const BoxStyle &from, const BoxStyle &to, float share)
{
	// What is not there takes the colour of what is, so that it fades without turning dark.
	const auto mix = [share](Color a, Color b)
	{
		if (a.a <= 0.0f)
			a = {b.r, b.g, b.b, 0.0f};
		if (b.a <= 0.0f)
			b = {a.r, a.g, a.b, 0.0f};
		return Lerp(a, b, share);
	};
	BoxStyle mixed = share < 0.5f ? from : to;
	mixed.top = mix(from.top, to.top);
	mixed.bottom = mix(from.bottom, to.bottom);
	mixed.edge = mix(from.edge, to.edge);
	mixed.light = mix(from.light, to.light);
	mixed.shadow = Lerp(from.shadow, to.shadow, share);
	return mixed;
}

const TypeFace &Theme::Face(TextStyle style)
{
	static const TypeFace faces[] = {
		{Font::Body, 15, 22},       {Font::Bold, 15, 22},       {Font::Body, 13, 18},       {Font::Bold, 13, 18},
		{Font::Body, 12, 16},       {Font::Heading, 17, 22},    {Font::Heading, 20, 26},    {Font::Heading, 18, 24},
		{Font::Heading, 21, 28},    {Font::Heading, 56, 64},    {Font::Bold, 15, 18, 1.5f}, {Font::Bold, 12, 16, 1},
		{Font::Bold, 20, 24, 1.5f}, {Font::Bold, 14, 18, 1.2f}, {Font::Body, 13, 18, 1.2f}, {Font::Heading, 24, 30, 2},
		{Font::Heading, 34, 40, 2}, {Font::Heading, 20, 26, 2}, {Font::Heading, 26, 32, 2}, {Font::Heading, 22, 28, 2},
	};
	static_assert(std::size(faces) == Index(TextStyle::Count));
	return faces[Index(style)];
}

Color Theme::Of(Ink ink, Material material)
{
	struct Shades
	{
		unsigned cloth, paper;
	};
	static constexpr Shades shades[] = {
		{0xF4EBDA, 0x30271F}, {0xBDBBA8, 0x685744}, {0x9BA195, 0x857459}, {0xA3CF8B, 0x3C6A2A}, {0xF7A397, 0xA3301F},
		{0xF0C868, 0x7A560A}, {0x8AD6D2, 0x1F6460}, {0x9CC7EE, 0x275D92}, {0xCDB4EC, 0x6B3F94}, {0xEFA169, 0xB35A22},
		{0x50615A, 0xCDBB99}, {0xE3C58C, 0xB3884A}, {0xFFE28C, 0x275D92}, {0x6D7D75, 0x9C8A68}, {0x1D1510, 0x1D1510},
		{0xF4EBDA, 0x30271F}, {0xA3CF8B, 0x3C6A2A}, {0x8FBFF2, 0x275D92}, {0xF0C868, 0x7A560A}, {0xF59ABF, 0x9C2A66},
	};
	static_assert(std::size(shades) == Index(Ink::Count));
	if (material == Material::Plate && ink == Ink::Soft)
		return Rgb(0xD8D3C0);
	return Rgb(material == Material::Paper ? shades[Index(ink)].paper : shades[Index(ink)].cloth);
}

const BoxStyle &Theme::Box(BoxLook look, Material material)
{
	static const auto boxes = []
	{
		std::array<std::array<BoxStyle, Index(BoxLook::Count)>, 2> made;
		for (std::size_t i = 0; i < made[0].size(); ++i)
			for (std::size_t paper = 0; paper < 2; ++paper)
				made[paper][i] = MakeBox(static_cast<BoxLook>(i), paper == 1);
		return made;
	}();
	return boxes[material == Material::Paper][Index(look)];
}

Color Theme::BarColor(BoxLook look)
{
	static constexpr unsigned colors[] = {0xD9543F, 0x4878CE, 0xE2A93F, 0x5FC3C8,
										  0xEFE7D8, 0xEFA169, 0xEFE7D8, 0xF0C868};
	return Rgb(colors[Index(look) - Index(BoxLook::Hp)]);
}

const BoxStyle &Theme::Button(ButtonLook look, State state, Material material)
{
	static const auto buttons = []
	{
		std::array<std::array<std::array<BoxStyle, 4>, Index(ButtonLook::Bare) + 1>, 2> made;
		for (std::size_t paper = 0; paper < 2; ++paper)
			for (std::size_t i = 0; i < made[0].size(); ++i)
				for (std::size_t s = 0; s < 4; ++s)
					made[paper][i][s] = MakeButton(static_cast<ButtonLook>(i), static_cast<State>(s), paper == 1);
		return made;
	}();
	return buttons[material == Material::Paper][Index(look)][Index(state)];
}

bool Theme::TagColor(std::string_view name, Material material, Color &color)
{
	struct Named
	{
		std::string_view name;
		Ink ink;
	};
	// Words, then values of content that has a better shade here.
	static constexpr Named known[] = {
		{"white", Ink::Text},     {"red", Ink::Bad},      {"green", Ink::Good},    {"orange", Ink::Warn},
		{"cyan", Ink::Party},     {"blue", Ink::Guild},   {"#ffa500", Ink::Warn},  {"#800080", Ink::Socket},
		{"#f4ebda", Ink::Common}, {"#a3cf8b", Ink::Good}, {"#8fbff2", Ink::Fine},  {"#f0c868", Ink::Rare},
		{"#f59abf", Ink::Fabled}, {"yellow", Ink::Warn},  {"purple", Ink::Socket},
	};
	const std::string low = ToLower(Trim(name).substr(0, 32));
	const std::string_view key = low.starts_with('#') && low.size() == 9 ? std::string_view(low).substr(0, 7) : low;
	const bool isValue = key.starts_with('#') && key.find_first_not_of("0123456789abcdef", 1) == key.npos;
	if (isValue && low.size() != 7 && low.size() != 9)
		return false;
	float opacity = 1.0f;
	if (isValue && low.size() == 9)
		opacity = static_cast<float>(std::strtoul(low.c_str() + 7, nullptr, 16)) / 255.0f;
	for (const Named &entry : known)
		if (entry.name == key)
		{
			color = Of(entry.ink, material);
			color.a = opacity;
			return true;
		}
	if (!isValue)
		return false;
	color = Rgb(static_cast<unsigned>(std::strtoul(std::string(key.substr(1)).c_str(), nullptr, 16)), opacity);
	return true;
}

}
