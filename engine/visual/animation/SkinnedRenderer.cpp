#include "engine/visual/animation/SkinnedRenderer.h"

#include "engine/core/math/Random.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SkinnedRenderer::Describe(ClassInfo<SkinnedRenderer> &c)
{
	c.Base<Renderer>();
	c.Field("rig", &SkinnedRenderer::rig);
	c.Field("seed", &SkinnedRenderer::seed);
	c.Field("height", &SkinnedRenderer::height);
	c.Field("width", &SkinnedRenderer::width);
	c.Field("headScale", &SkinnedRenderer::headScale);
	c.Field("pieces", &SkinnedRenderer::pieces);
	c.Field("dyes", &SkinnedRenderer::dyes);
	c.Field("props", &SkinnedRenderer::props);
	c.Field("clip", &SkinnedRenderer::clip);
	c.Field("freezeTime", &SkinnedRenderer::freezeTime);
	c.Method("Play", static_cast<void (SkinnedRenderer::*)(const std::string &)>(&SkinnedRenderer::Play));
	c.Method("PlayUpperBody", &SkinnedRenderer::PlayUpperBody);
}

void SkinnedRenderer::OnCreate()
{
	if (!clip.empty())
		Play(clip, 0.0f, std::max(freezeTime, 0.0f));
}

AnimationPlayer *SkinnedRenderer::GetAnimationPlayer()
{
	if (!player && rig)
		player = std::make_unique<AnimationPlayer>(rig->GetSkeleton());
	return player.get();
}

void SkinnedRenderer::Play(const std::string &name)
{
	Play(name, 0.2f);
}

void SkinnedRenderer::Play(const std::string &name, float fadeDuration, float startTime)
{
	AnimationPlayer *player = GetAnimationPlayer();
	const AnimationClip *found = player ? rig->FindClip(name) : nullptr;
	if (!found)
		return;
	player->Play(*found, fadeDuration, startTime);
	if (!found->props.empty())
		SetProps(found->PropsAt(startTime));
}

void SkinnedRenderer::PlayUpperBody(const std::string &name)
{
	AnimationPlayer *player = GetAnimationPlayer();
	const AnimationClip *found = player ? rig->FindClip(name) : nullptr;
	if (!found)
		return;
	player->PlayUpperBody(*found);
	if (!found->props.empty())
		SetProps(found->PropsAt(0.0f));
}

void SkinnedRenderer::StopUpperBody()
{
	if (player)
		player->StopUpperBody();
}

void SkinnedRenderer::SetProps(std::vector<std::string> value)
{
	if (props == value)
		return;
	props = std::move(value);
	Changed();
}

Appearance SkinnedRenderer::ResolveAppearance() const
{
	Appearance result;
	result.dyes.fill(Vector4(1.0f)); // white, for vertices that use no dye
	if (!rig)
		return result;
	Random random(static_cast<std::uint64_t>(seed) * 7919);
	const Wardrobe &wardrobe = rig->wardrobe;
	const auto pick = [&](const auto &choices) -> const auto &
	{ return choices[seed ? random.Range(0, static_cast<int>(choices.size())) : 0]; };
	for (int i = 1; i < DyeCount; ++i)
	{
		const std::string name(NameOf(static_cast<Dye>(i)));
		const std::vector<Color> *colors = nullptr;
		if (const auto any = wardrobe.dyes.find(name); seed && any != wardrobe.dyes.end() && !any->second.empty())
			colors = &pick(any->second);
		else if (const auto fallback = rig->dyes.find(name); fallback != rig->dyes.end())
			colors = &fallback->second;
		if (const auto own = dyes.find(name); own != dyes.end())
			colors = &own->second;
		if (!colors || colors->empty())
			continue;
		const Color &bottom = colors->front(), &top = colors->back();
		result.dyes[i * 2] = {bottom.r, bottom.g, bottom.b, 1.0f};
		result.dyes[i * 2 + 1] = {top.r, top.g, top.b, 1.0f};
	}
	for (const auto &choices : wardrobe.pieces)
		if (!choices.empty())
			result.pieces.push_back(pick(choices));
	std::erase(result.pieces, "");
	if (!pieces.empty())
		result.pieces = pieces;
	const float randomHeight = random.Range(wardrobe.height.x, wardrobe.height.y);
	const float randomWidth = random.Range(wardrobe.width.x, wardrobe.width.y);
	result.height = height > 0.0f ? height : seed ? randomHeight : 1.0f;
	result.proportions = {width > 0.0f ? width : seed ? randomWidth : 1.0f, headScale};
	return result;
}

}
