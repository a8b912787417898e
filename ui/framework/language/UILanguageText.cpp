/*
 * Keeps labels in the current language by comparing LanguageManager's revision with the one last
 * applied. OnEnable and OnUpdate both go through this check, so a component that was disabled
 * during a change catches up when it is enabled. The subclasses differ only in where Apply gets
 * its text and which widget receives it.
 */
#include "ui/framework/language/UILanguageText.h"

#include "core/game/BaseGameData.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

void LanguageFollower::OnUpdate()
{
	const unsigned revision = LanguageManager::Revision();
	// The new revision is stored before Apply runs, so each change is applied once: with 3 stored
	// and 4 current, Apply runs now and not on the next update. Changing a key or gameData
	// afterwards shows nothing until the revision changes again.
	if (std::exchange(appliedRevision, revision) != revision)
		Apply();
}

void UILanguageText::Describe(ClassInfo<UILanguageText> &c)
{
	c.Base<Component>();
	c.MainField<&UILanguageText::dataKey>();
	c.Fields<&UILanguageText::defaultText, &UILanguageText::tooltipKey>();
}

void UILanguageText::Apply()
{
	if (!tooltipKey.empty())
		GetOrAdd<Tooltip>().text = Localize(tooltipKey);
	// With only a tooltip key the object's own text is left alone. With neither key the code goes
	// on, so that defaultText can be shown.
	if (dataKey.empty() && !tooltipKey.empty())
		return;
	const auto found = LanguageManager::Texts().find(dataKey);
	const std::string &text = found != LanguageManager::Texts().end() ? found->second : defaultText;
	// The input field is checked first, because GetOrAdd would put an extra Text on its object.
	if (auto *field = Get<InputField>())
		field->SetPlaceholder(text);
	else
		GetOrAdd<Text>().SetText(text);
}

void TextSetter::Describe(ClassInfo<TextSetter> &c)
{
	c.Base<Component>();
	c.Fields<&TextSetter::textWrapper>();
}

void TextSetterByLocaleKey::Describe(ClassInfo<TextSetterByLocaleKey> &c)
{
	c.Base<TextSetter>();
	c.MainField<&TextSetterByLocaleKey::localeKeySetting>();
	c.Fields<&TextSetterByLocaleKey::defaultText>();
}

void TextSetterByLocaleKey::Apply()
{
	Target().SetText(LanguageManager::GetText(localeKeySetting.ToString(), defaultText));
}

void TextSetterByGameDataTitle::Describe(ClassInfo<TextSetterByGameDataTitle> &c)
{
	c.Base<TextSetter>();
	c.MainField<&TextSetterByGameDataTitle::gameData>();
}

void TextSetterByGameDataTitle::Apply()
{
	Target().SetText(gameData ? gameData->Title() : LanguageManager::GetUnknowTitle());
}

void TextSetterByGameDataDescription::Describe(ClassInfo<TextSetterByGameDataDescription> &c)
{
	c.Base<TextSetter>();
	c.MainField<&TextSetterByGameDataDescription::gameData>();
}

void TextSetterByGameDataDescription::Apply()
{
	Target().SetText(gameData ? gameData->Description() : LanguageManager::GetUnknowDescription());
}

}
