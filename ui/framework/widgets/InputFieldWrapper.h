#pragma once

#include <string>

#include "core/scene/ComponentCollector.h"
#include "engine/ui/widgets/InputField.h"

namespace Talvaro
{

// Whether an input field masks its text.
enum class InputType
{
	Standard,
	Password,
};

// Forwards to an input field; a subclass can put another widget behind it. Without a field the getters return empty,
// false, 0 or the first enumerator, and the setters do nothing.
class InputFieldWrapper : public Component
{
public:
	using ChangeEvent = Event<const std::string &>;

	static void Describe(ClassInfo<InputFieldWrapper> &c);

	Ref<InputField> wrappedInputField; // null: the InputField on its own object

	virtual std::string GetText() const;
	virtual void SetText(const std::string &value);
	virtual bool IsInteractable() const;
	virtual void SetInteractable(bool value);
	virtual bool IsMultiLine() const { return GetLineType() == LineType::Multi; }
	virtual ChangeEvent *OnValueChanged() const; // null without a field
	virtual void SetOnValueChanged(ChangeEvent value);
	virtual int CharacterLimit() const;
	virtual void SetCharacterLimit(int value);
	virtual ContentType GetContentType() const;
	virtual void SetContentType(ContentType value);
	// The input type is an aspect of the content type.
	virtual InputType GetInputType() const;
	virtual void SetInputType(InputType value);
	virtual LineType GetLineType() const;
	virtual void SetLineType(LineType value);

	bool IsFocused() const;
	void Select();
	void ActivateInputField();
	void DeactivateInputField();
	void SetInvalid(bool value);

protected:
	void OnCreate() override;

private:
	InputField *Field() const { return wrappedInputField ? wrappedInputField.Get() : Get<InputField>(); }
};

class InputFieldWrapperRegister : public BaseComponentRegister<InputFieldWrapper>
{
public:
	static void Describe(ClassInfo<InputFieldWrapperRegister> &c);
};

}
