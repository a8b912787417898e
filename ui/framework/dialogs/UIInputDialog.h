#pragma once

#include <functional>
#include <optional>
#include <string>

#include "ui/framework/dialogs/UIDialog.h"
#include "ui/framework/widgets/InputFieldWrapper.h"

namespace Talvaro
{

// A question that is answered with a text.
struct TextInput
{
	std::string title, description;
	std::function<void(const std::string &)> onConfirm;
	std::string defaultText;
	ContentType contentType = ContentType::Standard;
	int characterLimit = 0; // 0: unlimited
};

// A question that is answered with a number. A typed amount outside the bounds jumps to the nearer one.
template <class Number> struct AmountInput
{
	std::string title, description;
	std::function<void(Number)> onConfirm;
	std::optional<Number> minAmount, maxAmount;
	Number defaultAmount{};
};
using IntegerInput = AmountInput<int>;
using DecimalInput = AmountInput<float>;

// Asks for a text, an integer or a decimal number. The content type alone chooses which callback gets the answer.
class UIInputDialog : public UIDialog
{
public:
	static void Describe(ClassInfo<UIInputDialog> &c);

	Ref<InputFieldWrapper> uiInputField;
	Ref<Button> buttonConfirm;
	TextRef uiTextError; // says why an amount wasn't accepted

	std::string InputFieldText() const { return uiInputField ? uiInputField->GetText() : std::string(); }
	void SetInputFieldText(const std::string &value) const;

	void Show() override;
	void Show(TextInput input);
	void Show(IntegerInput input);
	void Show(DecimalInput input);
	void Hide() override;

	void ValidateIntAmount(const std::string &text);
	void ValidateFloatAmount(const std::string &text);
	// The dialog stays open if a number is wanted and the text is none.
	void OnClickConfirm();

protected:
	void OnShowing() override;

private:
	template <class Number> void ShowAmount(AmountInput<Number> &input, ContentType type);
	template <class Number> void Validate(const AmountInput<Number> &input, const std::string &text);
	template <class Number> void Confirm(const AmountInput<Number> &input);
	void Prepare(std::string title, std::string description, const std::string &text, ContentType type, int limit);
	void ShowError(bool isShown) const;

	std::function<void(const std::string &)> onConfirmText;
	IntegerInput integerInput;
	DecimalInput decimalInput;
	ContentType contentType = ContentType::Standard;
};

}
