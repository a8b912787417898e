#pragma once

#include <gtest/gtest.h>

#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/visual/scene/Screen.h"

namespace Talvaro
{

// A phone of 844x390, where a fingertip covers 44 pixels: 50 of the 960x443 that the UI has there.
inline void UsePhoneScreen(Application &app)
{
	app.Get<Screen>().width = 960;
	app.Get<Screen>().height = 443;
}

// Expects every control below `part` to be that large, and on the screen or in a scroll view.
inline void ExpectTouchTargets(const SceneObject &part, float smallest = 50.0f)
{
	constexpr float rounding = 0.5f;
	part.App().Get<Ui>().LayoutNow();
	const Vector2 screen = part.App().Get<Ui>().ScreenSize() + Vector2(rounding);
	for (const Control *control : part.GetAllInChildren<Control>())
	{
		const UiRect area = control->Get<LayoutRect>()->ScreenRect();
		EXPECT_GE(std::min(area.w, area.h) + rounding, smallest) << part.Name() << ": " << control->Self().Name();
		if (!control->Self().GetInParents<ScrollView>())
			EXPECT_TRUE(area.x >= 0.0f && area.y >= 0.0f && area.Right() <= screen.x && area.Bottom() <= screen.y)
				<< part.Name() << ": " << control->Self().Name();
	}
}

}
