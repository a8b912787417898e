#pragma once

#include <map>
#include <string>

#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

class BaseCharacterModel;
class ICharacterData;

// The preview models of a character window, by key. At most one is active.
class PreviewStage
{
public:
	// `container` must be a member of the window.
	explicit PreviewStage(const Ref<SceneObject> &container) : container(container) {}

	// Adds an inactive model. Returns null if the character has none.
	BaseCharacterModel *Add(const ListKey &key, ICharacterData &character);
	bool Contains(const ListKey &key) const { return models.contains(key); }
	void Select(const ListKey &key);
	BaseCharacterModel *Selected() const;
	void Clear(); // destroys every child of the container

private:
	void SetPreviewActive(BaseCharacterModel *model, bool isActive) const;

	const Ref<SceneObject> &container;
	std::map<ListKey, Ref<BaseCharacterModel>> models;
	Ref<BaseCharacterModel> selected;
};

}
