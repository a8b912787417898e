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
	c.Fields<&UINarrowScreenFold::toggle, &UINarrowScreenFold::minScreenWidth, &UINarrowScreenFold::foldsBeside>();
}

void UINarrowScreenFold::OnUpdate()
{
	const auto isOpen = [](const SceneObject *window) { return window && window->IsActive(); };
	const bool isNarrow = minScreenWidth > 0.0f &&
						  (App().Get<Ui>().ScreenSize().x < minScreenWidth || std::ranges::any_of(foldsBeside, isOpen));
	if (!toggle || std::exchange(wasNarrow, isNarrow) == isNarrow)
		return;
	toggle->SetOn(!isNarrow);
	toggle->Self().SetActive(isNarrow);
}

}
