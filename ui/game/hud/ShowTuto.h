#pragma once

#include "ui/framework/language/UILanguageText.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class TipsData;

// Pages through the tips for a new player, and deactivates its object after the last. The preferences keep each
// character's place, so that a player who leaves reads on where they were.
class ShowTuto : public LanguageFollower
{
public:
	static void Describe(ClassInfo<ShowTuto> &c);

	TipsData *tipsData = nullptr;
	TipsData *shooterTipsData = nullptr; // replaces tipsData under a shooter controller
	TextRef tipText;                     // English in all languages but Korean

	// Whether the local player has seen a tip. After the last one the pager closes at once.
	static bool HasBegun(Application &app);

	void showNextOrClose();

protected:
	void Apply() override;
	void OnEnable() override {} // the first tip comes with OnStart
	void OnStart() override;
	void OnUpdate() override;

private:
	std::size_t nextTip = 0;
};

}
