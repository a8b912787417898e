#pragma once

#include <optional>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Toggle;

// Folds part of a window away on a narrow screen. The part is the pages of a toggle, with which the player can open it
// again. On a wide screen the toggle is on and hidden.
class UINarrowScreenFold : public Component
{
public:
	static void Describe(ClassInfo<UINarrowScreenFold> &c);

	Ref<Toggle> toggle;
	float minScreenWidth = 0.0f; // logical pixels that the whole window needs

protected:
	void OnEnable() override { OnUpdate(); }
	void OnUpdate() override;

private:
	std::optional<bool> wasNarrow;
};

}
