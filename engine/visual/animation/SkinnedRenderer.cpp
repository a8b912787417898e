/*
 * Poses a skinned character and resolves its look from a rig and a seed. In a frame, Animate
 * advances playback and evaluates a local pose; FinishPose must follow to turn that pose into
 * model-space joints, the matrix palette and socket placements. The playback state is created on
 * first use, so code that runs earlier works from the rig's rest pose. Renderers can share a
 * skeleton: a follower draws with the owner's palette, seed and proportions but keeps its own
 * pieces and dyes.
 */
#include "engine/visual/animation/SkinnedRenderer.h"

#include "engine/core/math/Random.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/AnimationSource.h"
#include "engine/visual/animation/AnimationSystem.h"
#include "engine/visual/animation/JointSocket.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

// Playback state, null until GetPosing creates it. An empty palette means that no pose has been
// finished yet, so the joints must not be read.
struct SkinnedRenderer::Posing
{
	Ref<AnimationSource> source;
	ClipBlender blender; // used without a source
	Pose pose;
	Skeleton::ModelPose joints;
	std::vector<Matrix4> palette;
	Proportions proportions;
	float height = 1.0f;
	Vector3 lastPosition = Zero;
	float groundSpeed = 0.0f; // low-pass filtered, so that jitter in replicated positions does not reach the gait
	std::uint64_t frame = 0;  // of the last Animate
	bool isEvaluated = false; // waits for FinishPose
	bool showsTimedProps = false;
};

void SkinnedRenderer::Describe(ClassInfo<SkinnedRenderer> &c)
{
	c.Base<Renderer>();
	c.Fields<&SkinnedRenderer::rig, &SkinnedRenderer::skeleton, &SkinnedRenderer::seed, &SkinnedRenderer::height,
			 &SkinnedRenderer::width, &SkinnedRenderer::headScale, &SkinnedRenderer::pieces, &SkinnedRenderer::dyes,
			 &SkinnedRenderer::props, &SkinnedRenderer::clip, &SkinnedRenderer::freezeTime>();
	c.Methods<&SkinnedRenderer::Play>();
}

SkinnedRenderer::SkinnedRenderer() = default;

SkinnedRenderer::~SkinnedRenderer()
{
	// OnDisable removes the renderer too, so the index tells whether it is still registered.
	if (systemIndex >= 0)
		system->Remove(*this);
}

void SkinnedRenderer::Play(const std::string &name)
{
	const AnimationClip *found = rig ? rig->FindClip(name) : nullptr;
	if (!found)
		return;
	clip = name;
	// A loop that is already the main clip plays on instead of starting over; a clip that isn't a
	// loop restarts. Without playback state, storing the name is enough, because GetPosing starts
	// from it.
	if (posing && !(found->isLoop && posing->blender.MainClip() == found))
		posing->blender.Play(*found, 0.2f);
	if (!found->props.empty())
		SetProps(found->PropsAt(std::max(freezeTime, 0.0f)));
}

void SkinnedRenderer::SetProps(std::vector<std::string> value)
{
	if (props == value)
		return;
	props = std::move(value);
	Changed();
}

void SkinnedRenderer::FollowSkeleton(SkinnedRenderer &source)
{
	// Refusing a source that already follows this renderer prevents a cycle. The rigs must match
	// because the follower's vertices index the owner's palette by joint.
	if (&source.SkeletonOwner() == this || source.rig != rig)
		return;
	skeleton = &source.SkeletonOwner();
	Changed();
}

Appearance SkinnedRenderer::ResolveAppearance() const
{
	Appearance result;
	result.dyes.fill(Vector4(1.0f)); // white, for vertices that use no dye
	if (!rig)
		return result;
	const SkinnedRenderer &wearer = skeleton ? *skeleton : *this;
	// The draws below share one sequence, dyes first and then pieces. Adding, removing or
	// reordering a draw changes the look that existing seeds produce.
	Random random(static_cast<std::uint64_t>(wearer.seed) * 7919);
	const Wardrobe &wardrobe = rig->wardrobe;
	const auto pick = [&](const auto &choices) -> const auto &
	{ return choices[wearer.seed ? random.Range(0, static_cast<int>(choices.size())) : 0]; };
	const SurfaceMaterial *material = Materials().empty() ? nullptr : Materials().front();
	for (int i = 1; i < DyeCount; ++i)
	{
		const std::string name(NameOf(static_cast<Dye>(i)));
		const std::vector<Color> *colors = nullptr;
		if (const auto any = wardrobe.dyes.find(name);
			wearer.seed && any != wardrobe.dyes.end() && !any->second.empty())
			colors = &pick(any->second);
		else if (const auto fallback = rig->dyes.find(name); fallback != rig->dyes.end())
			colors = &fallback->second;
		// The later match wins, so this renderer's own dye overrides the wearer's, and both
		// override the wardrobe and the rig.
		for (const SkinnedRenderer *owner : {&wearer, this})
			if (const auto own = owner->dyes.find(name); own != owner->dyes.end())
				colors = &own->second;
		if (material && material->HasColor("_Color_" + name))
		{
			const Color top = material->GetColor("_Color_" + name);
			// Each dye takes two slots, the bottom and top of a gradient. A material has just one
			// colour, so the bottom is a darker, slightly redder shade: a top of (0.5, 0.5, 0.5)
			// gives (0.42, 0.38, 0.38).
			result.dyes[i * 2] = {top.r * 0.84f, top.g * 0.76f, top.b * 0.76f, 1.0f};
			result.dyes[i * 2 + 1] = {top.r, top.g, top.b, 1.0f};
		}
		else if (colors && !colors->empty())
		{
			const Color &bottom = colors->front(), &top = colors->back();
			result.dyes[i * 2] = {bottom.r, bottom.g, bottom.b, 1.0f};
			result.dyes[i * 2 + 1] = {top.r, top.g, top.b, 1.0f};
		}
	}
	for (const auto &choices : wardrobe.pieces)
		if (!choices.empty())
			result.pieces.push_back(pick(choices));
	std::erase(result.pieces, "");
	// An explicit list replaces the drawn outfit. A follower uses its own list even when that is
	// empty, otherwise it would draw the wearer's outfit a second time.
	if (!pieces.empty() || skeleton)
		result.pieces = pieces;
	wearer.ResolveProportions(result.height, result.proportions);
	return result;
}

std::span<const Matrix4> SkinnedRenderer::SkinningMatrices()
{
	const SkinnedRenderer &owner = SkeletonOwner();
	return owner.posing ? owner.posing->palette : std::span<const Matrix4>();
}

Vector3 SkinnedRenderer::JointPosition(int joint) const
{
	if (posing && !posing->palette.empty())
		return Self().ToWorld(posing->joints[joint].position * posing->height);
	return Self().ToWorld(rig->GetSkeleton().ModelTransform(rig->RestPose(), joint).position);
}

// Builds one mesh in this object's local space from the rest pose, the parts that share this
// skeleton and the shapes held in sockets. The current animation pose is not used.
ShapeMesh SkinnedRenderer::BakeRestPose()
{
	ShapeMesh baked;
	if (!rig)
		return baked;
	const Appearance own = ResolveAppearance();
	const Skeleton &bones = rig->GetSkeleton();
	Skeleton::ModelPose joints;
	std::vector<Matrix4> palette;
	bones.ComputeModelPose(rig->RestPose(), own.proportions, joints);
	bones.ComputeSkinningMatrices(joints, own.proportions, palette);
	// The character itself may be hidden, as in first person.
	const auto isWorn = [this](const Renderer &renderer)
	{
		// Checks the active flags from the renderer up to, but not including, this object. The
		// renderer must be a descendant, or the walk would never meet its end.
		for (const SceneObject *object = &renderer.Self(); object != &Self(); object = object->Parent())
			if (!object->IsActiveSelf())
				return false;
		return true;
	};

	for (SkinnedRenderer *part : Self().GetAllInChildren<SkinnedRenderer>(true))
	{
		if (&part->SkeletonOwner() != this || !isWorn(*part))
			continue;
		const Appearance look = part->ResolveAppearance();
		const Vector3 partTint(part->Tint().r, part->Tint().g, part->Tint().b);
		for (const Shape *piece : rig->pieces)
			if (piece && std::ranges::count(look.pieces, piece->Name()) > 0)
				for (ShapeVertex vertex : ShapeBuilder(&bones).Build(*piece).vertices)
				{
					const Matrix4 &skinning = palette[vertex.joint];
					// Each vertex follows a single joint. With w = 1 the position takes the
					// matrix's translation; the normal below uses w = 0 and so only turns and
					// scales.
					vertex.position = Vector3(skinning * Vector4(vertex.position, 1.0f)) * own.height;
					vertex.normal = Normalized(Vector3(skinning * Vector4(vertex.normal, 0.0f)));
					vertex.color *= partTint;
					vertex.color *=
						Vector3(glm::mix(look.dyes[vertex.dye * 2], look.dyes[vertex.dye * 2 + 1], vertex.up));
					baked.vertices.push_back(vertex);
				}
	}

	for (const JointSocket *socket : sockets)
	{
		if (!socket || !socket->Self().IsDescendantOf(Self()))
			continue;
		// Held shapes are read through their world transforms, so the socket is moved to the rest
		// pose first and put back below if a finished pose exists.
		socket->Place(joints[socket->jointIndex], own.height);
		for (const ShapeRenderer *held : socket->Self().GetAllInChildren<ShapeRenderer>(true))
			if (held->GetShape() && isWorn(*held))
				baked.Add(held->GetShape()->Mesh(), Self().ToLocal(held->Position()),
						  glm::inverse(Rotation()) * held->Rotation(), held->Self().Scale() / Self().Scale());
		if (posing && !posing->palette.empty())
			socket->Place(posing->joints[socket->jointIndex], posing->height);
	}
	return baked;
}

void SkinnedRenderer::OnLoaded(const Json &json, Loader &loader)
{
	if (!rig)
		return;
	if (const Json *name = json.Find("clip"); name && !clip.empty() && !rig->FindClip(name->AsString()))
		loader.ReportProblem(*name, "the rig \"" + rig->Name() + "\" has no clip \"" + name->AsString() + '"');
	if (const Json *list = json.Find("pieces"))
		for (const Json &name : list->Items())
			if (std::ranges::none_of(rig->pieces,
									 [&](const Shape *piece) { return piece && piece->Name() == name.AsString(); }))
				loader.ReportProblem(name, "the rig \"" + rig->Name() + "\" has no piece \"" + name.AsString() + '"');
}

void SkinnedRenderer::OnCreate()
{
	if (!skeleton && !Get<AnimationSource>())
		Play(std::string(clip));
}

void SkinnedRenderer::OnEnable()
{
	Renderer::OnEnable();
	system = &App().Get<AnimationSystem>();
	system->Add(*this);
}

void SkinnedRenderer::OnDisable()
{
	if (systemIndex >= 0)
		system->Remove(*this);
	Renderer::OnDisable();
}

void SkinnedRenderer::ResolveProportions(float &heightFactor, Proportions &proportions) const
{
	heightFactor = proportions.width = 1.0f;
	proportions.head = headScale;
	if (seed)
	{
		// Both values are drawn before the overrides below, so setting an explicit height does not
		// change the width that a seed gives.
		Random random(static_cast<std::uint64_t>(seed) * 104729);
		heightFactor = random.Range(rig->wardrobe.height.x, rig->wardrobe.height.y);
		proportions.width = random.Range(rig->wardrobe.width.x, rig->wardrobe.width.y);
	}
	if (height > 0.0f)
		heightFactor = height;
	if (width > 0.0f)
		proportions.width = width;
}

SkinnedRenderer::Posing &SkinnedRenderer::GetPosing()
{
	if (posing)
		return *posing;
	posing = std::make_unique<Posing>();
	posing->source = Get<AnimationSource>();
	posing->lastPosition = Position();
	ResolveProportions(posing->height, posing->proportions);
	if (const AnimationClip *initial = posing->source ? nullptr : rig->FindClip(clip))
	{
		posing->blender.Play(*initial, 0.0f);
		if (initial->isLoop) // a crowd does not breathe in unison
			posing->blender.SetTime(static_cast<float>(seed % 17) * 0.37f);
	}
	return *posing;
}

void SkinnedRenderer::AddSocket(JointSocket &socket)
{
	std::erase_if(sockets, [](const Ref<JointSocket> &known) { return !known; });
	sockets.emplace_back(&socket);
	float heightFactor;
	Proportions proportions;
	ResolveProportions(heightFactor, proportions);
	Skeleton::ModelPose joints;
	rig->GetSkeleton().ComputeModelPose(rig->RestPose(), proportions, joints);
	// Places the socket at the rest pose at once, so that it has a valid position before the first
	// FinishPose.
	socket.Place(joints[socket.jointIndex], heightFactor);
}

void SkinnedRenderer::Animate(const Clock &clock, const Camera *camera)
{
	// Destroyed in this frame, it is drawn once more, but its references to the animation are null.
	if (!rig || IsDestroyed() || GetPosing().frame == clock.FrameCount())
		return;
	Posing &state = *posing;
	// True if the previous frame was skipped: after frame 41, frame 42 gives 42 != 42, which is
	// false, but frame 45 gives true. The distance moved then spans several frames and can't be
	// used as a speed.
	const bool isResuming = std::exchange(state.frame, clock.FrameCount()) + 1 != clock.FrameCount();
	const float seconds = clock.DeltaTime();
	const Vector3 position = Position();
	// Dividing by the character's size gives the speed in the model's own units, so a character
	// twice as tall takes the same steps at half the rate.
	const float moved =
		Distance(position, std::exchange(state.lastPosition, position)) / (state.height * Self().Scale().z);
	// Jumps are left out of the filter: at 0.02 seconds a frame, moves of 0.8 or more are ignored.
	// The strict comparison also keeps a zero time step from reaching the division.
	if (constexpr float teleportSpeed = 40.0f; !isResuming && moved < teleportSpeed * seconds)
		state.groundSpeed = Lerp(state.groundSpeed, moved / seconds, seconds * 15.0f);

	AnimationSource *source = state.source;
	if (source && !source->IsRunning())
		return;
	if (source)
		source->Advance(seconds, state.groundSpeed);
	else
		state.blender.Advance(freezeTime >= 0.0f ? 0.0f : seconds, 1.0f, state.groundSpeed);

	// Distant characters are posed at a reduced rate, staggered by their identity.
	const float distance = camera ? Distance(position, camera->Position()) : 0.0f;
	const unsigned interval = distance < 20.0f ? 1 : distance < 40.0f ? 2 : 4;
	// Time has already advanced above, so a skipped frame delays only the pose, not the playback.
	// isEvaluated stays false and the last palette remains in use. Multiplying the identity
	// spreads characters over different frames.
	if (!isResuming && !state.palette.empty() && (state.frame + (Identity() * 2654435761u >> 16)) % interval != 0)
		return;
	state.pose = rig->RestPose();
	const ClipBlender *top = nullptr;
	if (source)
		top = source->Evaluate(state.pose);
	else if (state.blender.MainClip())
	{
		// Keeps the blender's time equal to the sampled time, because the props below are looked
		// up by it.
		if (freezeTime >= 0.0f)
			state.blender.SetTime(freezeTime);
		state.pose = freezeTime >= 0.0f ? state.blender.MainClip()->Sample(freezeTime) : state.blender.Evaluate();
		top = &state.blender;
	}
	state.isEvaluated = true;

	// An animated model shows its weapons as equipment, so only the props that come and go are taken from its clips.
	const AnimationClip *topClip = top ? top->MainClip() : nullptr;
	const bool hasTimedProps = topClip && topClip->HasTimedProps();
	if (hasTimedProps)
		SetProps(source ? topClip->TimedPropsAt(top->Time()) : topClip->PropsAt(top->Time()));
	else if (source && state.showsTimedProps)
		SetProps({});
	state.showsTimedProps = hasTimedProps;
}

void SkinnedRenderer::FinishPose()
{
	// Clearing the flag makes each evaluated pose finish once; without a new one, the joints and
	// the palette stay as they are.
	if (!posing || !std::exchange(posing->isEvaluated, false))
		return;
	Posing &state = *posing;
	// Handlers get the local pose before the joints are computed from it, so their changes reach
	// both the skinning and the sockets.
	if (state.source && !state.source->onInverseKinematics.IsEmpty())
		state.source->onInverseKinematics(state.pose);
	const Skeleton &bones = rig->GetSkeleton();
	bones.ComputeModelPose(state.pose, state.proportions, state.joints);
	bones.ComputeSkinningMatrices(state.joints, state.proportions, state.palette);
	for (const JointSocket *socket : sockets)
		if (socket)
			socket->Place(state.joints[socket->jointIndex], state.height);
}

}
