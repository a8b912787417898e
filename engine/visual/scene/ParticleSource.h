#pragma once

#include "engine/core/content/Content.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

// The emission, motion and appearance of a particle system.
class ParticleEffect : public Asset
{
public:
	static void Describe(ClassInfo<ParticleEffect> &c);

	float duration = 1.0f; // seconds per cycle; a non-looping effect stops after one
	bool loop = true;
	float rate = 20.0f;                              // particles per second
	int burst = 0;                                   // particles emitted by Play
	Vector2 lifetime{0.8f, 1.2f}, speed{0.5f, 1.0f}; // random ranges; seconds and m/s
	float spread = 25.0f;                            // cone half-angle about the up axis, degrees
	float radius = 0.1f;                             // of the emission sphere, metres
	float gravity = 0.0f;                            // m/s^2; negative values rise
	float drag = 0.0f;                               // fraction of velocity lost per second
	float turbulence = 0.0f;                         // horizontal drift, m/s
	Vector2 size{0.06f, 0.02f};                      // at birth and at death, metres
	Color startColor, endColor;
	float emission = 0.0f;     // 0: lit by the scene, 1: additive and unlit
	float softness = 1.0f;     // of the edge; 0 is a hard disc
	float stretch = 0.0f;      // velocity stretching, in seconds of travel
	bool isLocalSpace = false; // particles move with the source
};

// Emits a ParticleEffect at its object's position. Holds playback state only; the renderer simulates the particles.
class ParticleSource : public Visual
{
public:
	static void Describe(ClassInfo<ParticleSource> &c);

	ParticleEffect *effect = nullptr;
	float rate = 0.0f; // 0: the effect's rate
	bool playOnEnable = true;
	Ref<Renderer> surface; // if set, emits from this renderer's surface

	void Play(); // restarts the cycle
	void Stop(); // stops emitting; live particles finish
	// Turning looping off lets the current cycle finish.
	void SetLoop(bool value);
	bool IsLooping() const { return loops; }
	bool IsEmitting() const;
	bool IsPlaying() const; // true while particles may still be alive

	// Incremented by Play, so that the renderer can detect restarts.
	unsigned Cycle() const { return cycle; }

	void OnEnable() override;
	void OnDisable() override;

private:
	double startedAt = 0.0, endsAt = -1.0; // game time
	unsigned cycle = 0;
	bool loops = true, hasLoopOverride = false;
};

}
