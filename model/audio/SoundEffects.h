#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Application;
class SoundClip;

// Plays a one-shot at the sound effects volume. Ignores null.
void PlaySoundEffect(Application &app, SoundClip *clip, Vector3 position);

}
