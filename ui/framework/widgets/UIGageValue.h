#pragma once

#include <optional>
#include <string>

#include "engine/ui/widgets/Image.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// A window's field that shows a value against its maximum as a text and a bar, both optional:
//   "uiGageHp": {"imageGage": "HpBar", "textValue": "HpText"}
struct UIGageValue
{
	enum class DisplayType
	{
		CurrentByMax = 0,
		Percentage = 1,
	};

	static void Describe(ClassInfo<UIGageValue> &c);
	// Authoring: moves a separate text and bar into `target`. Returns false if both are empty.
	static bool Migrate(UIGageValue &target, TextRef &oldText, Ref<Image> &oldGage);

	DisplayType displayType = DisplayType::CurrentByMax;
	TextRef textValue;
	Ref<Image> imageGage;
	UILocaleKeySetting formatCurrentByMax = UIFormatKeys::UI_FORMAT_SIMPLE_MIN_BY_MAX;
	UILocaleKeySetting formatPercentage = UIFormatKeys::UI_FORMAT_SIMPLE_PERCENTAGE;
	// Number formats: "N" and the number of decimals.
	std::string formatCurrentAmount = "N0", formatMaxAmount = "N0", formatPercentageAmount = "N0";
	// At these rates and beyond, the text is put into formatWarning.
	std::optional<float> warnBelow, warnAbove;
	UILocaleKeySetting formatWarning{"UI_FORMAT_GAUGE_WARNING"};

	// Cheap enough for every frame: the text is rebuilt only when the values or the language have changed.
	void Update(float current, float max);
	void Update(int current, int max) { Update(static_cast<float>(current), static_cast<float>(max)); }
	void SetActive(bool isActive) const; // its text and its bar
	bool IsSet() const { return imageGage || textValue; }
	float Rate() const { return rate; } // not clamped; 1 for a maximum of 0

private:
	struct Shown
	{
		float current = 0.0f, max = 0.0f;
		unsigned language = 0;
		DisplayType displayType{};
		const SceneObject *label = nullptr;
		bool operator==(const Shown &) const = default;
	};

	float rate = 0.0f;
	Shown shown;
};

}
