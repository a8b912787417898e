#include "ui/framework/language/UILanguageText.h"

#include "core/game/BaseGameData.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

void LanguageFollower::OnUpdate()
{
	const unsigned revision = LanguageManager::Revision();
	if (std::exchange(appliedRevision, revision) != revision)
		Apply();
}

void UILanguageText::Describe(ClassInfo<UILanguageText> &c)
{
	c.Base<Component>();
	c.MainField("dataKey", &UILanguageText::dataKey);
	c.Field("defaultText", &UILanguageText::defaultText);
	c.Field("tooltipKey", &UILanguageText::tooltipKey);
}

void UILanguageText::Apply()
{
	if (!tooltipKey.empty())
		GetOrAdd<Tooltip>().text = Localize(tooltipKey);
	if (dataKey.empty() && !tooltipKey.empty())
		return;
	const auto found = LanguageManager::Texts().find(dataKey);
	const std::string &text = found != LanguageManager::Texts().end() ? found->second : defaultText;
	if (auto *field = Get<InputField>())
		field->SetPlaceholder(text);
	else
		GetOrAdd<Text>().SetText(text);
}

void TextSetter::Describe(ClassInfo<TextSetter> &c)
{
	c.Base<Component>();
	c.Field("textWrapper", &TextSetter::textWrapper);
}

void TextSetterByLocaleKey::Describe(ClassInfo<TextSetterByLocaleKey> &c)
{
	c.Base<TextSetter>();
	c.MainField("localeKeySetting", &TextSetterByLocaleKey::localeKeySetting);
	c.Field("defaultText", &TextSetterByLocaleKey::defaultText);
}

void TextSetterByLocaleKey::Apply()
{
	Target().SetText(LanguageManager::GetText(localeKeySetting.ToString(), defaultText));
}

void TextSetterByGameDataTitle::Describe(ClassInfo<TextSetterByGameDataTitle> &c)
{
	c.Base<TextSetter>();
	c.MainField("gameData", &TextSetterByGameDataTitle::gameData);
}

void TextSetterByGameDataTitle::Apply()
{
	Target().SetText(gameData ? gameData->Title() : LanguageManager::GetUnknowTitle());
}

void TextSetterByGameDataDescription::Describe(ClassInfo<TextSetterByGameDataDescription> &c)
{
	c.Base<TextSetter>();
	c.MainField("gameData", &TextSetterByGameDataDescription::gameData);
}

void TextSetterByGameDataDescription::Apply()
{
	Target().SetText(gameData ? gameData->Description() : LanguageManager::GetUnknowDescription());
}

}
