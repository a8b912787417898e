#include "ui/framework/widgets/UICountdown.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

void UICountdown::Advance(float replicated, float deltaTime)
{
	if (!IsRunning() || replicated <= 0.0f)
		Restart(replicated);
	remaining = std::max(remaining - deltaTime, 0.0f);
}

void UICountdown::Show(const TextRef &label, const UILocaleKeySetting &format)
{
	const int seconds = IsRunning() ? static_cast<int>(std::lround(std::min(remaining, 1e9f))) : Hidden;
	if (seconds == shownSeconds && (seconds == Hidden || shownLanguage == LanguageManager::Revision()))
		return;
	shownSeconds = seconds;
	shownLanguage = LanguageManager::Revision();
	label.SetActive(IsRunning());
	if (!IsRunning() || !label)
		return;
	std::string clock = std::to_string(seconds % 60);
	if (seconds >= 60)
		clock = std::to_string(seconds / 60) + (clock.size() == 1 ? ":0" : ":") + clock;
	label.Format(format, seconds, clock);
}

}
