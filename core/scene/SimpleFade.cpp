#include "core/scene/SimpleFade.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/Canvas.h"

namespace Talvaro
{

namespace
{

constexpr int topmostSortOrder = 1000;

}

void SimpleFade::Describe(ClassInfo<SimpleFade> &c)
{
	c.Base<Widget>();
	c.Fields<&SimpleFade::currentFadeState, &SimpleFade::fadeSpeed>();
	c.Methods<&SimpleFade::FadeIn, &SimpleFade::FadeOut>();
}

void SimpleFade::OnCreate()
{
	if (!GetInParents<Canvas>())
		Self().Add<Canvas>().order = topmostSortOrder;
}

void SimpleFade::OnUpdate()
{
	if (currentFadeState == FadeState::None)
		return;
	const float target = currentFadeState == FadeState::FadeIn ? 1.0f : 0.0f;
	const float next = MoveTowards(alpha, target, DeltaTime() * fadeSpeed);
	if (next == alpha)
		return;
	alpha = next;
	InvalidatePaint();
}

void SimpleFade::Paint(PaintContext &context, Vector2 size)
{
	const Color black{0.0f, 0.0f, 0.0f, alpha};
	context.DrawBox({0.0f, 0.0f, size.x, size.y}, BoxStyle{.top = black, .bottom = black});
}

}
