#include "ui/game/hud/UINarrowScreenFold.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Toggle.h"

namespace Talvaro
{

void UINarrowScreenFold::Describe(ClassInfo<UINarrowScreenFold> &c)
{
	c.Base<Component>();
	c.Fields<&UINarrowScreenFold::toggle, &UINarrowScreenFold::minScreenWidth, &UINarrowScreenFold::foldsBeside,
			 &UINarrowScreenFold::rest, &UINarrowScreenFold::minWidthForWindows>();
}

void UINarrowScreenFold::OnUpdate()
{
	const auto isOpen = [](const SceneObject *window) { return window && window->IsActive(); };
	const float screenWidth = App().Get<Ui>().ScreenSize().x;
	const bool isBeside = std::ranges::any_of(foldsBeside, isOpen);
	const bool isNarrow = minScreenWidth > 0.0f && (screenWidth < minScreenWidth || isBeside);
	if (!toggle)
		return;
	const std::pair state{isNarrow, isBeside};
	if (std::exchange(lastState, state) != state)
	{
		toggle->SetOn(!isNarrow);
		toggle->Self().SetActive(isNarrow);
	}
	if (rest)
		rest->SetActive(!isBeside || !toggle->IsOn() || screenWidth >= minWidthForWindows);
}

}
