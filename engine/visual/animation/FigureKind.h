#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/visual/animation/Motion.h"

namespace Talvaro
{

// The clips of a kind of figure, with the poses that they share.
class ClipSet : public Asset
{
public:
	static void Describe(ClassInfo<ClipSet> &c);

	std::map<std::string, KeyData> poses;
	std::map<std::string, ClipData> clips;
};

// What people pick from when nothing is said about them.
struct Wardrobe
{
	Vector2 height{1.0f, 1.0f}, width{1.0f, 1.0f};               // from and to
	std::vector<std::vector<std::string>> pieces;                // one of each list; "" is nothing
	std::map<std::string, std::vector<std::vector<Color>>> dyes; // by the names of Dye: foot and top

	static void Describe(ClassInfo<Wardrobe> &c);
};

// A kind of person or animal: its joints, its clips, and the shapes that all of the kind may wear.
class FigureKind : public Asset
{
public:
	static void Describe(ClassInfo<FigureKind> &c);

	std::vector<JointData> joints;
	std::vector<LimbData> limbs;
	std::vector<Shape *> pieces;
	ClipSet *clips = nullptr;
	Wardrobe wardrobe;
	std::map<std::string, std::vector<Color>> dyes; // the usual ones

	// Made at the first call and kept.
	const Skeleton &GetSkeleton() const;
	const Clip *FindClip(const std::string &clip) const; // none, with a log line, when there is none

private:
	mutable std::unique_ptr<Skeleton> skeleton;
	mutable std::map<std::string, std::unique_ptr<Clip>> ready;
};

}
