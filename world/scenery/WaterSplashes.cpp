/*
 * Tracks the character colliders inside a water trigger and creates effects at the surface above
 * them. Entering adds a bather and leaving removes it. In between, OnUpdate first judges the speed
 * of the fall, once, and from then on makes a burst of spray for each stretch of distance covered.
 */
#include "world/scenery/WaterSplashes.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"

namespace Talvaro
{

void WaterSplashes::Describe(ClassInfo<WaterSplashes> &c)
{
	c.Base<Component>();
	c.Fields<&WaterSplashes::splash, &WaterSplashes::spray, &WaterSplashes::splashSound, &WaterSplashes::splashSpeed,
			 &WaterSplashes::sprayDistance>();
}

void WaterSplashes::OnTriggerEnter(const TriggerEvent &event)
{
	// Hit boxes share the character layer; only the character's own collider counts.
	if (!event.own || !event.other || event.other->IsTrigger())
		return;
	// The top of the trigger's bounds is taken as the water level.
	surface = event.own->WorldBounds().max.y;
	bathers.push_back({event.other, event.other->Position(), App().clock.Time()});
}

void WaterSplashes::OnTriggerExit(const TriggerEvent &event)
{
	std::erase_if(bathers, [&](const Bather &bather) { return bather.collider == event.other; });
}

LayerMask WaterSplashes::TriggerLayers() const
{
	const GameInstance *instance = GameInstance::Singleton();
	// An empty mask without a game instance, so no layer is selected.
	return instance ? static_cast<LayerMask>(instance->characterLayer.Mask()) : 0;
}

void WaterSplashes::OnUpdate()
{
	// Other peers' characters have no velocity here, so the speed of an entry is measured over its first moments.
	constexpr double entrySeconds = 0.06;
	for (Bather &bather : bathers)
	{
		if (!bather.collider)
			continue;
		const Vector3 position = bather.collider->Position(), onSurface(position.x, surface, position.z);
		const double elapsed = App().clock.Time() - bather.enteredAt;
		if (bather.isEntering && elapsed >= entrySeconds)
		{
			bather.isEntering = false;
			// Compares the drop since the entry with the drop at `splashSpeed`: at 3 m/s, 0.06 s
			// needs 0.18 m, and a late frame at 0.1 s needs 0.3 m.
			if (bather.lastBurst.y - position.y >= splashSpeed * elapsed)
			{
				Burst(splash, onSurface);
				PlaySoundEffect(App(), splashSound, onSurface);
			}
		}
		else if (!bather.isEntering && Distance(position, bather.lastBurst) >= sprayDistance)
		{
			// Moves on even under water, where no spray is shown, so a diver does not cause a
			// burst merely by coming up.
			bather.lastBurst = position;
			if (bather.collider->WorldBounds().max.y > surface)
				Burst(spray, onSurface);
		}
	}
}

void WaterSplashes::Burst(const SceneObject *effect, Vector3 position)
{
	constexpr float lifetime = 1.5f;
	// Peers without graphics create no effect objects.
	if (effect && App().settings.hasGraphics)
		Instantiate(*effect, position, IdentityRotation).Destroy(lifetime);
}

}
