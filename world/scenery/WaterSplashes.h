#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"

namespace Talvaro
{

class SoundClip;

// Splashes where characters fall into the water volume on its object, and spray where they wade or swim. Purely
// cosmetic: every peer makes its own from the positions that it sees.
class WaterSplashes : public Component, public TriggerListener
{
public:
	static void Describe(ClassInfo<WaterSplashes> &c);

	// Templates with a one-shot ParticleSource.
	Ref<SceneObject> splash, spray;
	SoundClip *splashSound = nullptr;
	float splashSpeed = 3.0f;   // m/s downwards; a slower entry only sprays
	float sprayDistance = 1.1f; // metres between two bursts of spray

	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;
	LayerMask TriggerLayers() const override;

protected:
	void OnUpdate() override;

private:
	struct Bather
	{
		Ref<Collider> collider;
		Vector3 lastBurst; // the position at the entry, then at the last burst
		double enteredAt;
		bool isEntering = true;
	};

	void Burst(const SceneObject *effect, Vector3 position);

	float surface = 0.0f;
	std::vector<Bather> bathers;
};

}
