/*
 * Passes the animation, audio, scene, shape and terrain classes to RegisterClasses. A new class
 * needs both its header here, because the template takes complete types by name, and an entry in
 * one of the lists.
 */
#include "engine/visual/RegisterVisual.h"

#include "engine/core/object/Describe.h"
#include "engine/visual/animation/AnimationPlayer.h"
#include "engine/visual/animation/Animator.h"
#include "engine/visual/animation/JointSocket.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "engine/visual/scene/Line.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/scene/Sky.h"
#include "engine/visual/shapes/ShapeRenderer.h"
#include "engine/visual/terrain/Landscape.h"
#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

void RegisterVisual()
{
	RegisterClasses<Camera, AnimationSet, AnimationPlayer, Animator, AnimatorController, JointSocket, SkinnedRenderer,
					CharacterRig, Terrain, Light, Line, SurfaceMaterial, Outline, ParticleEffect, ParticleSource, Shape,
					ShapeRenderer, Sky, SkyPreset, Resonator, SoundClip, SoundCategory, SoundSource>();
	// Landscape and its renderer go through a call of their own, which adds to the list above.
	RegisterClasses<Landscape, LandscapeRenderer>();
}

}
