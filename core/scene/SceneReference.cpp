#include "core/scene/SceneReference.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SceneReference::Describe(ClassInfo<SceneReference> &c)
{
	c.MainField<&SceneReference::sceneName>();
}

}
