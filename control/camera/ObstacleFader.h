#pragma once

#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class Renderer;
class SceneObject;

// Makes the objects that block a camera's view translucent, and opaque again once they no longer do. It works on each
// renderer's own material instances.
class ObstacleFader
{
public:
	static constexpr float FadedAlpha = 0.3f;
	static constexpr float FadeOutDuration = 0.5f, FadeInDuration = 1.0f; // seconds

	// Marks an object, with its descendants, as an obstacle in this frame.
	void Fade(SceneObject &object);
	// Once per frame, after the calls of Fade.
	void Update(float deltaTime);
	void RestoreAll();
	// True for an object that is still translucent, and for its descendants.
	bool IsFaded(const SceneObject &object) const;

	// These switch the blend state and the render order of all of a renderer's materials.
	static void SetMaterialsToFade(Renderer &renderer);
	static void SetMaterialsToOpaque(Renderer &renderer);
	static void SetMaterialsAlpha(Renderer &renderer, float alpha);

private:
	struct Obstacle
	{
		Ref<SceneObject> object;
		std::vector<Ref<Renderer>> renderers;
		float alpha = 1.0f;
		bool isBlocking = false;

		void SetAlpha(float value);
	};
	std::vector<Obstacle> obstacles;
};

}
