#include "engine/visual/animation/CharacterRig.h"

#include "engine/core/text/Log.h"
#include "engine/visual/animation/AnimationTraits.inl"

namespace Talvaro
{

void ValueTraits<const AnimationClip *>::Load(const AnimationClip *&value, const Json &json, Loader &loader)
{
	value = nullptr;
	if (json.IsNull())
		return;
	const std::string &text = json.AsString();
	const std::size_t dot = text.find('.');
	if (dot == std::string::npos)
		return loader.ReportTypeMismatch(json, Name());
	const auto *rig = static_cast<CharacterRig *>(loader.FindAsset(text.substr(0, dot), TypeOf<CharacterRig>()));
	if (!rig)
		return loader.ReportProblem(json, "no rig \"" + text.substr(0, dot) + '"');
	value = rig->FindClip(text.substr(dot + 1));
	if (!value)
		loader.ReportProblem(json, "the rig \"" + rig->Name() + "\" has no clip \"" + text.substr(dot + 1) + '"');
}

void AnimationSet::Describe(ClassInfo<AnimationSet> &c)
{
	c.Base<Asset>();
	c.Field("poses", &AnimationSet::poses);
	c.Field("clips", &AnimationSet::clips);
}

void Wardrobe::Describe(ClassInfo<Wardrobe> &c)
{
	c.Field("height", &Wardrobe::height);
	c.Field("width", &Wardrobe::width);
	c.Field("pieces", &Wardrobe::pieces);
	c.Field("dyes", &Wardrobe::dyes);
}

void CharacterRig::Describe(ClassInfo<CharacterRig> &c)
{
	c.Base<Asset>();
	c.Field("joints", &CharacterRig::joints);
	c.Field("limbs", &CharacterRig::limbs);
	c.Field("pieces", &CharacterRig::pieces);
	c.Field("clips", &CharacterRig::clips);
	c.Field("wardrobe", &CharacterRig::wardrobe);
	c.Field("dyes", &CharacterRig::dyes);
}

const Skeleton &CharacterRig::GetSkeleton() const
{
	if (!skeleton)
		skeleton = std::make_unique<Skeleton>(joints, limbs);
	return *skeleton;
}

const AnimationClip *CharacterRig::FindClip(const std::string &name) const
{
	const auto [entry, isNew] = clipCache.try_emplace(name);
	if (!isNew)
		return entry->second.get();
	const auto data = clips ? clips->clips.find(name) : decltype(clips->clips.find(name)){};
	if (!clips || data == clips->clips.end())
		LogWarning("[CharacterRig] \"{}\" has no clip \"{}\": the current animation continues", Name(), name);
	else if (data->second.mirrorOf.empty())
		entry->second = std::make_unique<AnimationClip>(name, data->second, clips->poses, GetSkeleton());
	else if (const AnimationClip *other = data->second.mirrorOf != name ? FindClip(data->second.mirrorOf) : nullptr)
		clipCache[name] = std::make_unique<AnimationClip>(other->Mirrored(name));
	return clipCache[name].get();
}

}
