#pragma once

#include <vector>

namespace Talvaro
{

class Application;
class SkinnedRenderer;

// Advances and poses all skinned characters of a peer: app.Get<AnimationSystem>(). Poses are evaluated in the frame's
// animation phase; the inverse kinematics phase adjusts them and then moves skin and sockets.
class AnimationSystem
{
public:
	explicit AnimationSystem(Application &app);

	// Off by default: a server spends no time on animation, and its sockets stay in the rest pose. The renderer turns
	// it on, and so can a test.
	bool computesPoses = false;

private:
	friend class SkinnedRenderer;

	void Add(SkinnedRenderer &renderer);
	void Remove(SkinnedRenderer &renderer);
	void Animate();
	void Finish();

	Application &app;
	std::vector<SkinnedRenderer *> renderers; // the running ones, unordered
};

}
