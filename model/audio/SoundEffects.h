#pragma once

#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Application;
class SoundClip;

// A uniformly drawn element, or null if the list is empty.
SoundClip *PickRandomClip(Application &app, const std::vector<SoundClip *> &clips);
// Plays a one-shot at the sound effects volume. Ignores null.
void PlaySoundEffect(Application &app, SoundClip *clip, Vector3 position);

}
