#pragma once

#include <string>

#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameData;

// Base of the components that keep a label in the current language. They poll, so a change needs no announcement.
class LanguageFollower : public Component
{
protected:
	virtual void Apply() = 0;
	void OnEnable() override { OnUpdate(); }
	void OnUpdate() override;

private:
	unsigned appliedRevision = 0;
};

// A fixed text of a window: "UILanguageText": "UI_HOME_QUIT". It fills the Text on its object, adding one if needed, or
// the placeholder of an InputField. Only the current language is consulted, not DefaultLocale.
class UILanguageText : public LanguageFollower
{
public:
	static void Describe(ClassInfo<UILanguageText> &c);

	std::string dataKey;
	std::string defaultText;
	std::string tooltipKey; // for the Tooltip on its object, which is added if needed

protected:
	void Apply() override;
};

// Base of the components that fill a label of their choice.
class TextSetter : public LanguageFollower
{
public:
	static void Describe(ClassInfo<TextSetter> &c);

	TextRef textWrapper; // null: the label on its own object

protected:
	TextRef Target() { return textWrapper ? textWrapper : TextRef(this); }
};

// Shows the text of a key, from DefaultLocale if the current language lacks it.
class TextSetterByLocaleKey : public TextSetter
{
public:
	static void Describe(ClassInfo<TextSetterByLocaleKey> &c);

	UILocaleKeySetting localeKeySetting;
	std::string defaultText;

protected:
	void Apply() override;
};

class TextSetterByGameDataTitle : public TextSetter
{
public:
	static void Describe(ClassInfo<TextSetterByGameDataTitle> &c);

	BaseGameData *gameData = nullptr;

protected:
	void Apply() override;
};

class TextSetterByGameDataDescription : public TextSetter
{
public:
	static void Describe(ClassInfo<TextSetterByGameDataDescription> &c);

	BaseGameData *gameData = nullptr;

protected:
	void Apply() override;
};

}
