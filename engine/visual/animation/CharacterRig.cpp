/*
 * Checks the names in a rig's content when it loads, and builds its skeleton, clips and rest pose
 * when they are first asked for. The checks walk the raw JSON beside the loaded objects, because
 * only the JSON knows where a name stands. Clips are built recursively, since one may be a
 * mirrored or turned copy of another and may link to a slower gait. Results stay in mutable
 * caches, so the loaded data must not change after first use.
 */
#include "engine/visual/animation/CharacterRig.h"

#include "engine/core/scene/Application.h"
#include "engine/visual/animation/AnimationTraits.inl"

namespace Talvaro
{

namespace
{

// Checks the names in a rig, its clips and its pieces, and reports each mistake in the file where it stands.
class RigChecker
{
public:
	// Asking for the skeleton builds and caches it here, from the joints and limbs as they are
	// now.
	RigChecker(const CharacterRig &rig, Content &content) : rig(rig), skeleton(rig.GetSkeleton()), content(content) {}

	void CheckSkeleton(const Json &json)
	{
		const std::vector<Json> &joints = ItemsOf(json, "joints");
		for (int i = 0; i < std::ssize(joints) && i < std::ssize(rig.joints); ++i)
		{
			// The first joint too many ends the whole check, including that of the limbs and the
			// rest clip.
			if (i == MaxJoints)
				return Report(rig, joints[i], "a rig has at most " + std::to_string(MaxJoints) + " joints");
			// Joint 3 may name joints 0 to 2; naming itself or joint 5 is reported. An unknown
			// parent gives a negative index, passes here and is reported by CheckJoints.
			if (const Json *parent = joints[i].Find("parent"); parent && skeleton.FindJoint(parent->AsString()) >= i)
				Report(rig, *parent,
					   "a joint's parent must come before it: the joints are in a circle or out of order");
			CheckJoints(rig, joints[i], {"parent", "driver"});
		}
		for (const Json &limb : ItemsOf(json, "limbs"))
			CheckJoints(rig, limb, {"upper", "lower", "end", "space"});
		if (rig.limbs.size() > MaxLimbs)
			Report(rig, *json.Find("limbs"), "a rig has at most " + std::to_string(MaxLimbs) + " limbs");
		CheckClipName(rig, json.Find("restClip"));
	}

	void CheckClips(const AnimationSet &set)
	{
		const Json &json = SourceOf(set);
		// A named pose has the same form as a key, so it may have a base pose too.
		if (const Json *poses = json.Find("poses"))
			for (const auto &[name, pose] : poses->Members())
				CheckKey(set, pose);
		if (const Json *clips = json.Find("clips"))
			for (const auto &[name, clip] : clips->Members())
			{
				for (const char *link : {"mirrorOf", "basedOn", "slower"})
					CheckClipName(set, clip.Find(link));
				CheckJoints(set, clip, {"mask"});
				for (const Json &key : ItemsOf(clip, "keys"))
					CheckKey(set, key);
			}
	}

	void CheckPiece(const Shape &piece)
	{
		for (const Json &part : ItemsOf(SourceOf(piece), "parts"))
			CheckJoints(piece, part, {"joint", "extraJoints"});
	}

private:
	static const std::vector<Json> &ItemsOf(const Json &json, const char *member)
	{
		// Lets the function return a reference when the member is missing.
		static const std::vector<Json> none;
		return json.Find(member) ? json.Find(member)->Items() : none;
	}

	const Json &SourceOf(const Asset &asset) const { return content.Files().Files().at(asset.Key()).json; }

	void Report(const Asset &asset, const Json &at, std::string message)
	{
		content.AddProblem({asset.Key() + ".json", at.Line(), SourceOf(asset).PathOf(at), std::move(message)});
	}

	// Accepts one name or a list of names, as the recursion visits the items. An empty name stands
	// for no joint.
	void CheckJoint(const Asset &asset, const Json &name)
	{
		if (!name.AsString().empty() && skeleton.FindJoint(name.AsString()) < 0)
			Report(asset, name, "the rig \"" + rig.Name() + "\" has no joint \"" + name.AsString() + '"');
		for (const Json &item : name.Items())
			CheckJoint(asset, item);
	}

	void CheckJoints(const Asset &asset, const Json &json, std::initializer_list<const char *> members)
	{
		for (const char *member : members)
			if (const Json *name = json.Find(member))
				CheckJoint(asset, *name);
	}

	void CheckClipName(const Asset &asset, const Json *name)
	{
		// A missing member is fine, but without a clip set any name given is a mistake.
		if (name && (!rig.clips || !rig.clips->clips.contains(name->AsString())))
			Report(asset, *name, "no clip \"" + name->AsString() + '"');
	}

	void CheckKey(const AnimationSet &set, const Json &key)
	{
		for (const auto &[channel, value] : key.Members())
		{
			if (channel == "basePose" && !set.poses.contains(value.AsString()))
				Report(set, value, "no pose \"" + value.AsString() + '"');
			// These channels are not joints; the base pose's name was checked just above.
			if (channel == "time" || channel == "ease" || channel == "basePose" || channel == "RootOffset" ||
				channel == "RootMotion")
				continue;
			// "Hips.translation" is looked up as the joint "Hips". Limbs are compared with the
			// full channel name, so the suffix works for joints only.
			const std::string joint =
				channel.ends_with(".translation") ? channel.substr(0, channel.find('.')) : channel;
			if (skeleton.FindJoint(joint) < 0 &&
				std::ranges::find(rig.limbs, channel, &LimbData::name) == rig.limbs.end())
				Report(set, value, "the rig \"" + rig.Name() + "\" has no joint or limb \"" + channel + '"');
		}
	}

	const CharacterRig &rig;
	const Skeleton &skeleton;
	Content &content;
};

}

void ValueTraits<const AnimationClip *>::Load(const AnimationClip *&value, const Json &json, Loader &loader)
{
	value = nullptr;
	if (json.IsNull())
		return;
	const std::string &text = json.AsString();
	// The first dot separates rig and clip: "Human.Run.Fast" means the clip "Run.Fast" of the rig
	// "Human". After any failure the value stays null.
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
	c.Fields<&AnimationSet::poses, &AnimationSet::clips>();
}

void Wardrobe::Describe(ClassInfo<Wardrobe> &c)
{
	c.Fields<&Wardrobe::height, &Wardrobe::width, &Wardrobe::pieces, &Wardrobe::dyes>();
}

void CharacterRig::Describe(ClassInfo<CharacterRig> &c)
{
	c.Base<Asset>();
	c.Fields<&CharacterRig::joints, &CharacterRig::limbs, &CharacterRig::pieces, &CharacterRig::clips,
			 &CharacterRig::restClip, &CharacterRig::wardrobe, &CharacterRig::dyes>();
}

const Skeleton &CharacterRig::GetSkeleton() const
{
	if (!skeleton)
		skeleton = std::make_unique<Skeleton>(joints, limbs);
	return *skeleton;
}

// The cache owns the clip, so the pointer is valid as long as the rig.
const AnimationClip *CharacterRig::FindClip(const std::string &name) const
{
	return BuildClip(name).get();
}

const Pose &CharacterRig::RestPose() const
{
	// A rest clip that is missing or can't be built gives a default pose, which is cached as well.
	if (!restPose)
		restPose = FindClip(restClip) ? FindClip(restClip)->Sample(0.0f) : Pose();
	return *restPose;
}

void CharacterRig::OnLoaded(const Json &json, Loader &)
{
	RigChecker checker(*this, Application::Current().content); // assets load while their peer is being constructed
	checker.CheckSkeleton(json);
	if (clips)
		checker.CheckClips(*clips);
	// Entries may be null and are skipped.
	for (const Shape *piece : pieces)
		if (piece)
			checker.CheckPiece(*piece);
}

std::shared_ptr<const AnimationClip> CharacterRig::BuildClip(const std::string &name) const
{
	// If A mirrors B and B mirrors A, building A starts B, which finds A's null entry and stays
	// null, and so does A. The entry remains valid while the recursion inserts others because a
	// std::map never moves its elements.
	const auto [entry, isNew] = clipCache.try_emplace(name); // stays null while it is built, which breaks cycles
	if (!isNew || !clips || !clips->clips.contains(name))
		return entry->second;
	const ClipData &data = clips->clips.at(name);
	std::shared_ptr<AnimationClip> clip;
	// Only a clip without an original is built from its own keys. If both links are given,
	// mirrorOf wins; if the original is null, so is the copy.
	if (data.mirrorOf.empty() && data.basedOn.empty())
		clip = std::make_shared<AnimationClip>(name, data, clips->poses, GetSkeleton());
	else if (const auto original = BuildClip(data.mirrorOf.empty() ? data.basedOn : data.mirrorOf))
		clip = std::make_shared<AnimationClip>(data.mirrorOf.empty() ? original->Turned(name, data.turn)
																	 : original->Mirrored(name));
	// Linking only to a strictly slower clip makes speeds fall along the chain. ClipBlender relies
	// on this to reach the chain's end and to have a range of speeds to blend over.
	if (const auto slower = clip ? BuildClip(data.slower) : nullptr;
		slower && slower->GroundSpeed() < clip->GroundSpeed())
		clip->slower = slower;
	// A failure is cached as null too and not tried again.
	return entry->second = clip;
}

}
