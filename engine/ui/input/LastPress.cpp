#include "engine/ui/input/LastPress.h"

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

namespace
{

constexpr float tapDistance = 32.0f; // pixels between the two taps of a finger
constexpr double doubleTapTime = 0.5;

bool IsPressable(const SceneObject &object)
{
	return std::ranges::any_of(object.Components(),
							   [](Component *component)
							   {
								   return component->IsRunning() && (component->Type().Cast<IPointerDown>(component) ||
																	 component->Type().Cast<IPointerClick>(component));
							   });
}

bool IsInWindow(const SceneObject &object)
{
	return object.GetInParents<Window>() || object.GetInParents<Card>();
}

}

void LastPress::Set(Vector2 at)
{
	point = at;
	target = TargetAt(at);
	isReplaced = false;
	time = app.clock.UnscaledTime();
}

void LastPress::MarkReplaced(const SceneObject &object)
{
	isReplaced |= target && target->IsDescendantOf(object);
}

bool LastPress::HasSecondTapAt(Vector2 at) const
{
	// This press may lie anywhere in the last frame, which is long on a busy machine.
	const double now = app.clock.UnscaledTime() - app.clock.UnscaledDeltaTime();
	if (time < 0.0 || now - time >= doubleTapTime || !(isReplaced || (!IsTargetAt(point) && !IsTargetAt(at))))
		return false;
	if (glm::distance(point, at) < tapDistance)
		return true;
	// On a phone, the area for touches covers the world.
	const bool wasInWorld =
		!target.Identity() || (target && !IsInWindow(*target) && target->Get<LayoutRect>()->Contains(at));
	const SceneObject *other = TargetAt(at);
	return wasInWorld && other && IsInWindow(*other);
}

// The nearest object that can be pressed, or else the topmost that is hit.
SceneObject *LastPress::TargetAt(Vector2 at) const
{
	const Vector2 yDown{at.x, ui.ScreenSize().y - at.y};
	if (const Popup *popup = ui.ActivePopup(); popup && popup->PopupRect().Contains(yDown))
		return &ui.PopupOwner()->Self();
	const std::vector<SceneObject *> hits = ui.HitTestYDown(yDown);
	for (SceneObject *object = hits.empty() ? nullptr : hits.front(); object; object = object->Parent())
		if (IsPressable(*object))
			return object;
	return hits.empty() ? nullptr : hits.front();
}

bool LastPress::IsTargetAt(Vector2 at) const
{
	const SceneObject *now = TargetAt(at);
	return target.Identity() == (now ? now->Identity() : 0);
}

}
