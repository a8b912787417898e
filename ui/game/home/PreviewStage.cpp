#include "ui/game/home/PreviewStage.h"

#include "entity/character/CharacterPreview.h"
#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

BaseCharacterModel *PreviewStage::Add(const ListKey &key, ICharacterData &character)
{
	BaseCharacterModel *model = container ? InstantiateModel(character, container) : nullptr;
	if (!model)
		return nullptr;
	SetPreviewActive(model, false);
	models[key] = model;
	return model;
}

void PreviewStage::Select(const ListKey &key)
{
	const auto found = models.find(key);
	SetPreviewActive(selected, false);
	selected = found != models.end() ? found->second : nullptr;
	SetPreviewActive(selected, true);
}

BaseCharacterModel *PreviewStage::Selected() const
{
	return selected;
}

void PreviewStage::Clear()
{
	models.clear();
	selected = nullptr;
	for (int i = container ? static_cast<int>(container->Children().size()) - 1 : -1; i >= 0; --i)
	{
		// Deactivated as well, since destruction waits for the end of the frame.
		container->Child(i)->SetActive(false);
		container->Child(i)->Destroy();
	}
}

// Switches the whole entity that the model belongs to.
void PreviewStage::SetPreviewActive(BaseCharacterModel *model, bool isActive) const
{
	SceneObject *object = model ? &model->Self() : nullptr;
	while (object && object->Parent() != container)
		object = object->Parent();
	SetActive(object, isActive);
}

}
