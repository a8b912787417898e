/*
 * Puts a text or number question into one shared input field and passes the answer to that
 * question's callback. The Show overloads store the question and call Prepare, which resets the
 * field, before the plain Show opens the dialog and activates the field. While the player types,
 * Validate pulls amounts into the bounds, and Confirm parses and clamps once more before it
 * answers. The content type set by Prepare decides which stored question OnClickConfirm reads.
 */
#include "ui/framework/dialogs/UIInputDialog.h"

#include <cmath>

#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// NaN has to be refused here: it compares false with both bounds and would pass through
// ClampAmount unchanged.
template <class Number> bool ParseAmount(const std::string &text, Number &amount)
{
	return ParseNumber(text, amount) && std::isfinite(amount);
}

// A missing minimum is replaced by the amount itself and a missing maximum by the largest value of
// the type, so neither changes anything. With bounds 1 and 10, 0 becomes 1, 25 becomes 10 and 5
// stays.
template <class Number> Number ClampAmount(const AmountInput<Number> &input, Number amount)
{
	return std::min(std::max(amount, input.minAmount.value_or(amount)),
					input.maxAmount.value_or(std::numeric_limits<Number>::max()));
}

template <class Number> std::string AmountText(Number amount)
{
	// std::to_string would write the float 1.5 as 1.500000.
	if constexpr (std::is_integral_v<Number>)
		return std::to_string(amount);
	else
		return NumberToString(amount);
}

}

void UIInputDialog::Describe(ClassInfo<UIInputDialog> &c)
{
	c.Base<UIDialog>();
	c.Fields<&UIInputDialog::uiInputField, &UIInputDialog::buttonConfirm, &UIInputDialog::uiTextError>();
}

void UIInputDialog::SetInputFieldText(const std::string &value) const
{
	if (uiInputField)
		uiInputField->SetText(value);
}

void UIInputDialog::Show()
{
	UIDialog::Show();
	if (uiInputField)
		uiInputField->ActivateInputField();
}

void UIInputDialog::Show(TextInput input)
{
	Prepare(std::move(input.title), std::move(input.description), input.defaultText, input.contentType,
			input.characterLimit);
	onConfirmText = std::move(input.onConfirm);
	Show();
}

void UIInputDialog::Show(IntegerInput input)
{
	// The assignment yields the member, so ShowAmount corrects the stored question that Validate
	// and Confirm read later.
	ShowAmount(integerInput = std::move(input), ContentType::Integer);
}

void UIInputDialog::Show(DecimalInput input)
{
	ShowAmount(decimalInput = std::move(input), ContentType::Decimal);
}

void UIInputDialog::Hide()
{
	UIDialog::Hide();
	// Tested after the base call, so a typed password is cleared once the dialog is really hidden.
	if (uiInputField && uiInputField->GetInputType() == InputType::Password && !IsVisible())
		SetInputFieldText({});
}

void UIInputDialog::ValidateIntAmount(const std::string &text)
{
	Validate(integerInput, text);
}

void UIInputDialog::ValidateFloatAmount(const std::string &text)
{
	Validate(decimalInput, text);
}

void UIInputDialog::OnClickConfirm()
{
	if (contentType == ContentType::Decimal)
		Confirm(decimalInput);
	else if (contentType == ContentType::Integer)
		Confirm(integerInput);
	else
		Answer(
			[callback = onConfirmText, text = InputFieldText()]
			{
				if (callback)
					callback(text);
			});
}

void UIInputDialog::OnShowing()
{
	Listen(buttonConfirm, &UIInputDialog::OnClickConfirm);
}

template <class Number> void UIInputDialog::ShowAmount(AmountInput<Number> &input, ContentType type)
{
	// With bounds that cross, the maximum wins: 10 to 5 becomes "at most 5".
	if (input.minAmount && input.maxAmount && *input.minAmount > *input.maxAmount)
	{
		LogWarning("min amount is more than max amount");
		input.minAmount.reset();
	}
	// Prepare removes the runtime listeners, so the validation has to be added after it. The
	// default text is thus set without being validated.
	Prepare(input.title, input.description, AmountText(input.defaultAmount), type, 0);
	if (auto *changed = uiInputField ? uiInputField->OnValueChanged() : nullptr)
		changed->Add(this, type == ContentType::Integer ? &UIInputDialog::ValidateIntAmount
														: &UIInputDialog::ValidateFloatAmount);
	Show();
}

// The corrected text raises the event once more, and passes.
template <class Number> void UIInputDialog::Validate(const AmountInput<Number> &input, const std::string &text)
{
	ShowError(false);
	// Text that is no amount is left as it is, so the player can finish typing; OnClickConfirm
	// reports it if it stays that way.
	if (Number amount{}; ParseAmount(text, amount) && ClampAmount(input, amount) != amount)
		SetInputFieldText(AmountText(ClampAmount(input, amount)));
}

template <class Number> void UIInputDialog::Confirm(const AmountInput<Number> &input)
{
	Number amount{};
	if (!ParseAmount(InputFieldText(), amount))
	{
		LogError("[UIInputDialog] The text is not a valid amount: the dialog stays open");
		ShowError(true);
		if (uiInputField)
			uiInputField->ActivateInputField();
		return;
	}
	// The default amount has not passed the validation.
	Answer(
		[callback = input.onConfirm, amount = ClampAmount(input, amount)]
		{
			if (callback)
				callback(amount);
		});
}

// The field is shared by all questions: the previous validation and limit must be gone before the new text is set.
void UIInputDialog::Prepare(std::string title, std::string description, const std::string &text, ContentType type,
							int limit)
{
	SetTitle(std::move(title));
	SetDescription(std::move(description));
	ShowError(false);
	contentType = type;
	if (!uiInputField)
		return;
	if (auto *changed = uiInputField->OnValueChanged())
		changed->RemoveRuntimeListeners();
	uiInputField->DeactivateInputField();
	uiInputField->SetContentType(type);
	uiInputField->SetCharacterLimit(limit);
	uiInputField->SetText(text);
}

void UIInputDialog::ShowError(bool isShown) const
{
	uiTextError.SetActive(isShown);
	if (uiInputField)
		uiInputField->SetInvalid(isShown);
}

}
