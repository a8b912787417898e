#pragma once

#include <map>
#include <string>

#include "engine/visual/animation/AnimationSource.h"

namespace Talvaro
{

// Holds clips under names and cross-fades between them, without a state machine.
class AnimationPlayer : public AnimationSource
{
public:
	static void Describe(ClassInfo<AnimationPlayer> &c);

	// Null removes the name. If the name is playing, the new clip fades in from the last pose.
	void SetClip(const std::string &name, const AnimationClip *clip);
	const AnimationClip *GetClip(const std::string &name) const;

	// Starts the clip from its beginning. Returns false and changes nothing for an unknown name.
	bool CrossFade(const std::string &name, float fadeDuration, WrapMode wrapMode);
	// The name last faded to, even if its clip has ended.
	const std::string &CurrentName() const { return currentName; }
	// False once a clip played Once has ended. Goes by the clock, so it also holds without graphics.
	bool IsPlaying(const std::string &name) const;

	void Advance(float seconds, float groundSpeed) override;
	const ClipBlender *Evaluate(Pose &pose) override;

private:
	std::map<std::string, const AnimationClip *> clips;
	ClipBlender blender;
	std::string currentName;
	double startedAt = 0.0, endsAt = 0.0; // game time
	WrapMode wrap = WrapMode::Loop;
};

}
