#pragma once

#include <optional>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Toggle;

// Folds part of a window away on a narrow screen, and while one of certain other windows is open. The part is the pages
// of a toggle, with which the player can open it again. Otherwise the toggle is on and hidden.
class UINarrowScreenFold : public Component
{
public:
	static void Describe(ClassInfo<UINarrowScreenFold> &c);

	Ref<Toggle> toggle;
	float minScreenWidth = 0.0f; // logical pixels that the whole window needs; 0: it never folds
	std::vector<Ref<SceneObject>> foldsBeside;

protected:
	void OnEnable() override { OnUpdate(); }
	void OnUpdate() override;

private:
	std::optional<bool> wasNarrow;
};

}
