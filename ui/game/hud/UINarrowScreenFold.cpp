#include "ui/game/hud/UINarrowScreenFold.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Toggle.h"

namespace Talvaro
{

void UINarrowScreenFold::Describe(ClassInfo<UINarrowScreenFold> &c)
{
	c.Base<Component>();
	c.Field("toggle", &UINarrowScreenFold::toggle);
	c.Field("minScreenWidth", &UINarrowScreenFold::minScreenWidth);
}

void UINarrowScreenFold::OnUpdate()
{
	const bool isNarrow = App().Get<Ui>().ScreenSize().x < minScreenWidth;
	if (!toggle || std::exchange(wasNarrow, isNarrow) == isNarrow)
		return;
	toggle->SetOn(!isNarrow);
	toggle->Self().SetActive(isNarrow);
}

}
