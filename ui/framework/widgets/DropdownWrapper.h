#pragma once

#include <vector>

#include "core/scene/ComponentCollector.h"
#include "engine/ui/widgets/Dropdown.h"

namespace Talvaro
{

// Forwards to a dropdown; a subclass can put another widget behind it. Without a dropdown the getters return false, 0
// or nothing, and the setters do nothing.
class DropdownWrapper : public Component
{
public:
	using OptionData = Dropdown::Option;

	static void Describe(ClassInfo<DropdownWrapper> &c);

	Ref<Dropdown> wrappedDropdown;

	bool IsInteractable() const { return wrappedDropdown && wrappedDropdown->IsInteractable(); }
	int Value() const { return wrappedDropdown ? wrappedDropdown->Value() : 0; }
	void SetValue(int value);
	virtual std::vector<OptionData> Options() const;
	virtual void SetOptions(std::vector<OptionData> options);
	virtual Event<int> *OnValueChanged() const; // null without a dropdown
	virtual void SetOnValueChanged(Event<int> value);
};

class DropdownWrapperRegister : public BaseComponentRegister<DropdownWrapper>
{
public:
	static void Describe(ClassInfo<DropdownWrapperRegister> &c);
};

}
