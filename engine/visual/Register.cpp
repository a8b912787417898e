/*
 * Passes the visual classes, from cameras and lights to shapes, skies and sounds, to
 * RegisterClasses in a single call. Including a class's header isn't enough: it also has to be in
 * the list.
 */
#include "engine/visual/Register.h"

#include "engine/core/Describe.h"
#include "engine/visual/Camera.h"
#include "engine/visual/Figure.h"
#include "engine/visual/Land.h"
#include "engine/visual/Light.h"
#include "engine/visual/Line.h"
#include "engine/visual/Outline.h"
#include "engine/visual/ParticleSource.h"
#include "engine/visual/ShapeRenderer.h"
#include "engine/visual/Sky.h"
#include "engine/visual/SoundSource.h"

namespace Talvaro
{

void RegisterVisual()
{
	RegisterClasses<Camera, ClipSet, Figure, FigureKind, Land, Light, Line, SurfaceMaterial, Outline, ParticleEffect,
					ParticleSource, Shape, ShapeRenderer, Sky, SkyLook, SoundBody, SoundClip, SoundKind, SoundSource>();
}

}
