/*
 * Lists the content fields of a figure's kind, its clips and its wardrobe, and builds the skeleton
 * and the clips from them on demand. What is built stays in the kind, so later changes to joints
 * or keys don't reach it. Clips are made against the kind's one skeleton.
 */
#include "engine/visual/animation/FigureKind.h"

#include "engine/core/text/Log.h"
#include "engine/visual/animation/MotionTraits.inl"

namespace Talvaro
{

void ClipSet::Describe(ClassInfo<ClipSet> &c)
{
	c.Base<Asset>();
	c.Field("poses", &ClipSet::poses);
	c.Field("clips", &ClipSet::clips);
}

void Wardrobe::Describe(ClassInfo<Wardrobe> &c)
{
	c.Field("height", &Wardrobe::height);
	c.Field("width", &Wardrobe::width);
	c.Field("pieces", &Wardrobe::pieces);
	c.Field("dyes", &Wardrobe::dyes);
}

void FigureKind::Describe(ClassInfo<FigureKind> &c)
{
	c.Base<Asset>();
	c.Field("joints", &FigureKind::joints);
	c.Field("limbs", &FigureKind::limbs);
	c.Field("pieces", &FigureKind::pieces);
	c.Field("clips", &FigureKind::clips);
	c.Field("wardrobe", &FigureKind::wardrobe);
	c.Field("dyes", &FigureKind::dyes);
}

const Skeleton &FigureKind::GetSkeleton() const
{
	if (!skeleton)
		skeleton = std::make_unique<Skeleton>(joints, limbs);
	return *skeleton;
}

const Clip *FigureKind::FindClip(const std::string &name) const
{
	// The empty entry goes in before anything is built. A missing clip is thus logged once only,
	// and two clips that name each other as mirror images end with none instead of calling each
	// other forever.
	const auto [known, isNew] = ready.try_emplace(name);
	if (!isNew)
		return known->second.get();
	const auto data = clips ? clips->clips.find(name) : decltype(clips->clips.find(name)){};
	if (!clips || data == clips->clips.end())
		LogWarning("[FigureKind] \"{}\" has no clip \"{}\": it stays as it is", Name(), name);
	else if (data->second.mirrorOf.empty())
		known->second = std::make_unique<Clip>(name, data->second, clips->poses, GetSkeleton());
	else if (const Clip *other = data->second.mirrorOf != name ? FindClip(data->second.mirrorOf) : nullptr)
		ready[name] = std::make_unique<Clip>(other->Mirrored(name));
	return ready[name].get();
}

}
