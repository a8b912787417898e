/*
 * Describes the animation source as a component without fields of its own.
 */
#include "engine/visual/animation/AnimationSource.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AnimationSource::Describe(ClassInfo<AnimationSource> &c)
{
	c.Base<Component>();
}

}
