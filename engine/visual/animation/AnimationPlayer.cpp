/*
 * Plays named clips through one blender and keeps their timing by the game clock. CrossFade notes
 * when the clip starts and ends, IsPlaying compares the clock with that end, and Advance sets the
 * blender to the same clock, so that picture and answer agree.
 */
#include "engine/visual/animation/AnimationPlayer.h"

#include <limits>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void AnimationPlayer::Describe(ClassInfo<AnimationPlayer> &c)
{
	c.Base<AnimationSource>();
}

void AnimationPlayer::SetClip(const std::string &name, const AnimationClip *clip)
{
	if (GetClip(name) == clip)
		return;
	if (clip)
		clips[name] = clip;
	else
		clips.erase(name);
	// Fails after an erase, as the name is then unknown. The name is cleared, but the blender
	// keeps its last clip.
	if (name == currentName && !CrossFade(name, 0.15f, wrap))
		currentName.clear();
}

const AnimationClip *AnimationPlayer::GetClip(const std::string &name) const
{
	const auto found = clips.find(name);
	return found == clips.end() ? nullptr : found->second;
}

bool AnimationPlayer::CrossFade(const std::string &name, float fadeDuration, WrapMode wrapMode)
{
	const AnimationClip *clip = GetClip(name);
	if (!clip)
		return false;
	currentName = name;
	wrap = wrapMode;
	const bool loops = wrap == WrapMode::Default ? clip->isLoop : wrap == WrapMode::Loop;
	startedAt = App().clock.Time();
	// A clip of 2 seconds started at 10 ends at 12; a looping one has no end, so IsPlaying stays
	// true.
	endsAt = loops ? std::numeric_limits<double>::infinity() : startedAt + clip->length;
	blender.Play(*clip, fadeDuration, wrap);
	return true;
}

bool AnimationPlayer::IsPlaying(const std::string &name) const
{
	return name == currentName && App().clock.Time() < endsAt;
}

void AnimationPlayer::Advance(float seconds, float groundSpeed)
{
	blender.Advance(seconds, 1.0f, groundSpeed);
	blender.SetTime(App().clock.Time() - startedAt); // also after a time of being hidden
}

const ClipBlender *AnimationPlayer::Evaluate(Pose &pose)
{
	if (!blender.MainClip())
		return nullptr;
	pose = blender.Evaluate();
	return &blender;
}

}
