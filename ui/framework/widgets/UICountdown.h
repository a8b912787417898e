#pragma once

#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// A remaining time that the server replicates in coarse steps, counted down locally in between. The replicated value
// starts the countdown and, once it is zero, ends it. One of a second or less doesn't start it: it may lag behind.
class UICountdown
{
public:
	float Remaining() const { return remaining; } // seconds
	bool IsRunning() const { return remaining > 0.0f; }
	float FractionOf(float total) const { return total > 0.0f ? remaining / total : 0.0f; }

	// Without an argument, the next Advance reads the replicated value again.
	void Restart(float replicated = 0.0f) { remaining = replicated > 1.0f ? replicated : 0.0f; }
	void Advance(float replicated, float deltaTime); // 0: the server has no such time any more
	// Activates the label while the countdown runs. {0} is the seconds, {1} the same as "9" or "4:12". The text is
	// rebuilt only when it changes.
	void Show(const TextRef &label, const UILocaleKeySetting &format);

private:
	static constexpr int Unshown = -2, Hidden = -1;

	float remaining = 0.0f;
	int shownSeconds = Unshown;
	unsigned shownLanguage = 0;
};

}
