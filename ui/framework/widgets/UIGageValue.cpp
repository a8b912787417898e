#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

namespace
{

std::string FormatAmount(float value, const std::string &format)
{
	const bool hasDecimals = format.size() == 2 && format[1] >= '0' && format[1] <= '9';
	return FormatNumber(value, hasDecimals ? format[1] - '0' : 0);
}

}

void UIGageValue::Describe(ClassInfo<UIGageValue> &c)
{
	c.MainField<&UIGageValue::imageGage>();
	c.Fields<&UIGageValue::textValue, &UIGageValue::displayType, &UIGageValue::formatCurrentByMax,
			 &UIGageValue::formatPercentage, &UIGageValue::formatCurrentAmount, &UIGageValue::formatMaxAmount,
			 &UIGageValue::formatPercentageAmount, &UIGageValue::warnBelow, &UIGageValue::warnAbove,
			 &UIGageValue::formatWarning>();
}

bool UIGageValue::Migrate(UIGageValue &target, TextRef &oldText, Ref<Image> &oldGage)
{
	if (!oldText && !oldGage)
		return false;
	target = {};
	target.textValue = std::exchange(oldText, {});
	target.imageGage = std::exchange(oldGage, nullptr);
	return true;
}

void UIGageValue::SetActive(bool isActive) const
{
	textValue.SetActive(isActive);
	if (imageGage)
		imageGage->Self().SetActive(isActive);
}

void UIGageValue::Update(float current, float max)
{
	rate = max == 0.0f ? 1.0f : current / max;
	if (imageGage)
		imageGage->SetFill(rate);
	if (!textValue)
		return;
	const Shown now{current, max, LanguageManager::Revision(), displayType, textValue.GetObject()};
	if (std::exchange(shown, now) == now)
		return;
	const std::string text = displayType == DisplayType::Percentage
								 ? Localize(formatPercentage, FormatAmount(rate * 100.0f, formatPercentageAmount))
								 : Localize(formatCurrentByMax, FormatAmount(current, formatCurrentAmount),
											FormatAmount(max, formatMaxAmount));
	const bool isWarning = max > 0.0f && ((warnBelow && rate <= *warnBelow) || (warnAbove && rate >= *warnAbove));
	textValue.SetText(isWarning ? Localize(formatWarning, text) : text);
}

}
