/*
 * Finds objects by tag and turns off shadow casting on their renderers, children included.
 */
#include "core/scene/ItemCheck.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/SkinnedRenderer.h"

namespace Talvaro
{

void ItemCheck::Describe(ClassInfo<ItemCheck> &c)
{
	c.Base<Component>();
	c.Methods<&ItemCheck::CallItemCheck>();
}

void ItemCheck::CallItemCheck()
{
	for (SceneObject *object : App().scenes.FindByTag("HarvestableTag"))
		for (Renderer *renderer : object->GetAllInChildren<Renderer>())
			renderer->SetCastsShadows(false);
	for (SceneObject *object : App().scenes.FindByTag("Untagged"))
		for (Renderer *renderer : object->GetAllInChildren<Renderer>())
			if (!dynamic_cast<SkinnedRenderer *>(renderer))
				renderer->SetCastsShadows(false);
}

}
