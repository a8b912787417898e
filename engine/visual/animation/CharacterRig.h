#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/ILoadListener.h"
#include "engine/visual/animation/SkeletalAnimation.h"

namespace Talvaro
{

// The animation clips of a rig and the named poses they share.
class AnimationSet : public Asset
{
public:
	static void Describe(ClassInfo<AnimationSet> &c);

	std::map<std::string, KeyData> poses;
	std::map<std::string, ClipData> clips;
};

// The options from which a seed picks a random appearance.
struct Wardrobe
{
	Vector2 height{1.0f, 1.0f}, width{1.0f, 1.0f};               // min and max
	std::vector<std::vector<std::string>> pieces;                // one pick per list; "" picks nothing
	std::map<std::string, std::vector<std::vector<Color>>> dyes; // Dye name to gradients (bottom, top)

	static void Describe(ClassInfo<Wardrobe> &c);
};

// What all characters of one body type share: skeleton, animations, and the shapes they can wear or hold.
class CharacterRig : public Asset, public ILoadListener
{
public:
	static void Describe(ClassInfo<CharacterRig> &c);

	std::vector<JointData> joints;
	std::vector<LimbData> limbs;
	std::vector<Shape *> pieces;
	AnimationSet *clips = nullptr;
	std::string restClip; // its first frame is the rest pose; default: the bind pose
	Wardrobe wardrobe;
	std::map<std::string, std::vector<Color>> dyes; // defaults

	// Built on first use and cached.
	const Skeleton &GetSkeleton() const;
	const AnimationClip *FindClip(const std::string &name) const; // null if missing
	// Where sockets are on peers that compute no poses, and what a character shows while nothing plays.
	const Pose &RestPose() const;

	void OnLoaded(const Json &json, Loader &loader) override;

private:
	std::shared_ptr<const AnimationClip> BuildClip(const std::string &name) const;

	mutable std::unique_ptr<Skeleton> skeleton;
	mutable std::map<std::string, std::shared_ptr<const AnimationClip>> clipCache;
	mutable std::optional<Pose> restPose;
};

}
