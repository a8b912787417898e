/*
 * Shows one character of a kind: it plays clips through a performer and works out the look from a
 * seed and the figure's own settings. The performer is created on first demand, so a figure that
 * plays nothing has none. Clips can also change what the figure holds, while Appear only reads the
 * settings and gives the same look for the same input.
 */
#include "engine/visual/animation/Figure.h"

#include "engine/core/math/Random.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Figure::Describe(ClassInfo<Figure> &c)
{
	c.Base<Renderer>();
	c.Field("kind", &Figure::kind);
	c.Field("seed", &Figure::seed);
	c.Field("height", &Figure::height);
	c.Field("width", &Figure::width);
	c.Field("head", &Figure::head);
	c.Field("pieces", &Figure::pieces);
	c.Field("dyes", &Figure::dyes);
	c.Field("holds", &Figure::holds);
	c.Field("clip", &Figure::clip);
	c.Field("moment", &Figure::moment);
	c.Operation("Play", static_cast<void (Figure::*)(const std::string &)>(&Figure::Play));
	c.Operation("PlayAbove", &Figure::PlayAbove);
}

void Figure::OnCreate()
{
	if (!clip.empty())
		Play(clip, 0.0f, std::max(moment, 0.0f));
}

Performer *Figure::GetPerformer()
{
	// Stays null until there is a kind, which is why callers test it before they use the kind.
	if (!performer && kind)
		performer = std::make_unique<Performer>(kind->GetSkeleton());
	return performer.get();
}

void Figure::Play(const std::string &name)
{
	Play(name, 0.2f);
}

void Figure::Play(const std::string &name, float fade, float from)
{
	Performer *body = GetPerformer();
	const Clip *found = body ? kind->FindClip(name) : nullptr;
	// An unknown name leaves the current clip running.
	if (!found)
		return;
	body->Play(*found, fade, from);
	// A clip that lists nothing to hold leaves the hands as they are.
	if (!found->holds.empty())
		Hold(found->HoldsAt(from));
}

void Figure::PlayAbove(const std::string &name)
{
	Performer *body = GetPerformer();
	const Clip *found = body ? kind->FindClip(name) : nullptr;
	if (!found)
		return;
	body->PlayAbove(*found);
	if (!found->holds.empty())
		Hold(found->HoldsAt(0.0f));
}

void Figure::StopAbove()
{
	if (performer)
		performer->StopAbove();
}

void Figure::Hold(std::vector<std::string> things)
{
	if (holds == things)
		return;
	holds = std::move(things);
	Changed();
}

Appearance Figure::Appear() const
{
	Appearance look;
	look.dyes.fill(Vector4(1.0f)); // for what has colours of its own
	if (!kind)
		return look;
	// The look depends on the order of the draws. Values are drawn even if a setting replaces them
	// below, so fixing the height or a dye doesn't alter the rest; adding or moving a draw changes
	// existing characters.
	Random dice(static_cast<std::uint64_t>(seed) * 7919);
	const Wardrobe &wardrobe = kind->wardrobe;
	// Seed 0 takes the first choice. The list must not be empty.
	const auto pick = [&](const auto &choices) -> const auto &
	{ return choices[seed ? dice.Range(0, static_cast<int>(choices.size())) : 0]; };
	// Dye 0 is left white.
	for (int i = 1; i < DyeCount; ++i)
	{
		const std::string name(NameOf(static_cast<Dye>(i)));
		const std::vector<Color> *colours = nullptr;
		if (const auto any = wardrobe.dyes.find(name); seed && any != wardrobe.dyes.end() && !any->second.empty())
			colours = &pick(any->second);
		else if (const auto usual = kind->dyes.find(name); usual != kind->dyes.end())
			colours = &usual->second;
		// The figure's own dye beats both the wardrobe's and the kind's. An empty list leaves the
		// dye white.
		if (const auto own = dyes.find(name); own != dyes.end())
			colours = &own->second;
		if (!colours || colours->empty())
			continue;
		const Color &foot = colours->front(), &top = colours->back();
		// Each dye fills two slots: dye 3 goes to 6 and 7. A single colour fills both.
		look.dyes[i * 2] = {foot.r, foot.g, foot.b, 1.0f};
		look.dyes[i * 2 + 1] = {top.r, top.g, top.b, 1.0f};
	}
	for (const auto &choices : wardrobe.pieces)
		if (!choices.empty())
			look.pieces.push_back(pick(choices));
	std::erase(look.pieces, "");
	// Own pieces replace the whole selection instead of adding to it.
	if (!pieces.empty())
		look.pieces = pieces;
	const float tall = dice.Range(wardrobe.height.x, wardrobe.height.y);
	const float broad = dice.Range(wardrobe.width.x, wardrobe.width.y);
	look.height = height > 0.0f ? height : seed ? tall : 1.0f;
	look.build = {width > 0.0f ? width : seed ? broad : 1.0f, head};
	return look;
}

}
