/*
 * Forwards values, options and the change event to an optional dropdown; without one, setters do
 * nothing and getters return an empty list or null.
 */
#include "ui/framework/widgets/DropdownWrapper.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void DropdownWrapper::Describe(ClassInfo<DropdownWrapper> &c)
{
	c.Base<Component>();
	c.MainField<&DropdownWrapper::wrappedDropdown>();
}

void DropdownWrapper::SetValue(int value)
{
	if (wrappedDropdown)
		wrappedDropdown->SetValue(value);
}

std::vector<DropdownWrapper::OptionData> DropdownWrapper::Options() const
{
	// The caller gets its own list, so changes to it take effect only through SetOptions.
	return wrappedDropdown ? wrappedDropdown->Options() : std::vector<OptionData>();
}

void DropdownWrapper::SetOptions(std::vector<OptionData> options)
{
	if (wrappedDropdown)
		wrappedDropdown->SetOptions(std::move(options));
}

Event<int> *DropdownWrapper::OnValueChanged() const
{
	return wrappedDropdown ? &wrappedDropdown->onValueChanged : nullptr;
}

void DropdownWrapper::SetOnValueChanged(Event<int> value)
{
	// Replaces the whole event, including listeners added through OnValueChanged, rather than
	// adding to it.
	if (wrappedDropdown)
		wrappedDropdown->onValueChanged = std::move(value);
}

void DropdownWrapperRegister::Describe(ClassInfo<DropdownWrapperRegister> &c)
{
	c.Base<Component>();
}

}
