#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Toggle;

// Folds part of a window away on a narrow screen, and while one of certain other windows is open. The part is the pages
// of a toggle, with which the player can open it again. Otherwise the toggle is on and hidden.
// Where the whole would cover the other window, it opens in place of the rest.
class UINarrowScreenFold : public Component
{
public:
	static void Describe(ClassInfo<UINarrowScreenFold> &c);

	Ref<Toggle> toggle;
	float minScreenWidth = 0.0f; // logical pixels that the whole window needs; 0: it never folds
	std::vector<Ref<SceneObject>> foldsBeside;
	Ref<SceneObject> rest;              // the other part; null: it always stays
	float minWidthForWindows = 1251.0f; // that the whole needs beside one of foldsBeside

protected:
	void OnEnable() override { OnUpdate(); }
	void OnUpdate() override;

private:
	std::optional<std::pair<bool, bool>> lastState; // whether it is narrow, and one of the windows open
};

}
