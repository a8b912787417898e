/*
 * Runs the skinned renderers through two frame phases: Animate poses them, then Finish completes
 * the poses. Both do nothing until computesPoses is set. Each listed renderer stores its own index
 * in the list, which makes adding twice harmless and removal quick.
 */
#include "engine/visual/animation/AnimationSystem.h"

#include "engine/core/scene/Application.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

AnimationSystem::AnimationSystem(Application &app) : app(app)
{
	app.AddFrameCallback(FramePhase::Animation, [this] { Animate(); });
	app.AddFrameCallback(FramePhase::InverseKinematics, [this] { Finish(); });
}

void AnimationSystem::Add(SkinnedRenderer &renderer)
{
	if (renderer.systemIndex >= 0)
		return;
	renderer.systemIndex = static_cast<int>(renderers.size());
	renderers.push_back(&renderer);
}

void AnimationSystem::Remove(SkinnedRenderer &renderer)
{
	if (renderer.systemIndex < 0)
		return;
	// The last renderer takes the freed place, so its index must follow. The index is reset at the
	// end because the removed renderer may itself be the last.
	renderers.back()->systemIndex = renderer.systemIndex;
	renderers[renderer.systemIndex] = renderers.back();
	renderers.pop_back();
	renderer.systemIndex = -1;
}

void AnimationSystem::Animate()
{
	if (!computesPoses)
		return;
	const Camera *camera = Camera::Main(app);
	// By index: listeners may add renderers. Going through the owner also poses a disabled body for its equipment.
	for (std::size_t i = 0; i < renderers.size(); ++i)
		renderers[i]->SkeletonOwner().Animate(app.clock, camera);
}

void AnimationSystem::Finish()
{
	if (!computesPoses)
		return;
	for (std::size_t i = 0; i < renderers.size(); ++i)
		renderers[i]->SkeletonOwner().FinishPose();
}

}
