/*
 * Describes a scene reference by its main field, the scene name.
 */
#include "core/SceneReference.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void SceneReference::Describe(ClassInfo<SceneReference> &c)
{
	c.MainField("sceneName", &SceneReference::sceneName);
}

}
