#include "ui/framework/widgets/UICombatText.h"

#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

struct CombatTextStagger
{
	bool isAside = true;
};

}

void UICombatText::Describe(ClassInfo<UICombatText> &c)
{
	c.Base<Component>();
	c.Fields<&UICombatText::lifeTime, &UICombatText::format, &UICombatText::formatKey, &UICombatText::showPositiveSign,
			 &UICombatText::uiText, &UICombatText::startOffset, &UICombatText::riseDistance, &UICombatText::fadeTime,
			 &UICombatText::sideStep>();
}

void UICombatText::SetAmount(int value)
{
	amount = value;
	CacheText().SetText(FormatText(LanguageManager::FindText(formatKey.ToString(), format),
								   (showPositiveSign && amount > 0 ? "+" : "") + FormatNumber(amount)));
}

const TextRef &UICombatText::CacheText()
{
	if (!uiText)
		uiText = this;
	return uiText;
}

void UICombatText::OnCreate()
{
	follower = &CacheObjectFollower().CachePositionFollower();
	follower->screenOffset = startOffset;
	if (sideStep != 0.0f)
	{
		bool &isAside = App().Get<CombatTextStagger>().isAside;
		isAside = !isAside;
		follower->screenOffset.x += isAside ? sideStep : 0.0f;
	}
	Self().Destroy(lifeTime);
}

void UICombatText::OnUpdate()
{
	age += DeltaTime();
	if (!follower || lifeTime <= 0.0f)
		return;
	const float remaining = 1.0f - Clamp01(age / lifeTime);
	follower->screenOffset.y = startOffset.y + riseDistance * (1.0f - remaining * remaining); // ease out
	follower->opacity = fadeTime > 0.0f ? Clamp01((lifeTime - age) / fadeTime) : 1.0f;
}

}
