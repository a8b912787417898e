#pragma once

#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class TipsData;

// Pages through the tips for a new player, and deactivates its object after the last.
class ShowTuto : public Component
{
public:
	static void Describe(ClassInfo<ShowTuto> &c);

	TipsData *tipsData = nullptr;
	TipsData *shooterTipsData = nullptr; // replaces tipsData under a shooter controller
	TextRef tipText;                     // keeps its text in languages other than English and Korean

	void showNextOrClose();

protected:
	void OnStart() override;
	void OnUpdate() override;

private:
	std::size_t nextTip = 0;
};

}
