#pragma once

#include "engine/core/content/Content.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

// How a cloud of sparks, smoke, drops or leaves moves and looks. Pairs run from the first to the last moment of a
// particle or, where said, are the ends of a range that each picks from.
class ParticleEffect : public Asset
{
public:
	static void Describe(ClassInfo<ParticleEffect> &c);

	float duration = 1.0f; // seconds of a cycle: one that doesn't loop stops after it
	bool loop = true;
	float rate = 20.0f;                          // per second
	int burst = 0;                               // at once when a cycle begins
	Vector2 life{0.8f, 1.2f}, speed{0.5f, 1.0f}; // ranges; seconds, metres a second
	float spread = 25.0f;                        // degrees about the source's upward axis; 180 is all around
	float radius = 0.1f;                         // of the ball in which they appear, metres
	float fall = 0.0f;                           // metres per second squared; below 0 they rise
	float drag = 0.0f;                           // part of the speed lost in a second
	float wander = 0.0f;                         // metres a second, to and fro
	Vector2 size{0.06f, 0.02f};                  // metres
	Color from, to;
	float glow = 0.0f;     // 0: lit by the scene, 1: gives light
	float softness = 1.0f; // of the edge; 0 is a cut disc
	float stretch = 0.0f;  // seconds of way that a streak shows
	bool follows = false;  // moves with the source
};

class ParticleSource : public Visual
{
public:
	static void Describe(ClassInfo<ParticleSource> &c);

	ParticleEffect *effect = nullptr;
	float rate = 0.0f; // 0: the effect's own
	bool playsAtActivation = true;
	Ref<Renderer> surface; // particles come from this surface instead of the source's place

	void Play(); // from the start of a cycle
	void Stop(); // no new particles; those in the air live on
	// Switched off while it plays, the cycle is finished first.
	void SetLoop(bool value);
	bool IsLooping() const { return loops; }
	bool IsEmitting() const;
	bool IsPlaying() const; // particles may still be in the air

	// For whoever draws: rises with each Play.
	unsigned Cycle() const { return cycle; }

	void OnEnable() override;
	void OnDisable() override;

private:
	double startedAt = 0.0, endsAt = -1.0; // game time
	unsigned cycle = 0;
	bool loops = true, hasLoop = false;
};

}
