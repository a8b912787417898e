#pragma once

#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class UICharacterHotkey;

// Assigns a skill or an item that is dropped on it to a hotkey slot. If that came from another slot, the two are
// swapped. Any other drag is swallowed.
class UICharacterHotkeyDropHandler : public Component, public IDrop
{
public:
	static void Describe(ClassInfo<UICharacterHotkeyDropHandler> &c);

	Ref<UICharacterHotkey> uiCharacterHotkey; // null: the slot on its own object

	void OnDrop(const PointerEvent &event) override;

protected:
	void OnStart() override;
};

}
