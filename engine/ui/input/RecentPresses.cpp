#include "engine/ui/input/RecentPresses.h"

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

constexpr std::size_t maxPresses = 4;
constexpr float tapDistance = 32.0f; // pixels between the two taps of a finger
constexpr double reactionTime = 0.35;

bool IsPressable(const SceneObject &object)
{
	return std::ranges::any_of(object.Components(),
							   [](Component *component)
							   {
								   return component->IsRunning() && (component->Type().Cast<IPointerDown>(component) ||
																	 component->Type().Cast<IPointerClick>(component));
							   });
}

SceneObject *WindowOf(SceneObject *object)
{
	while (object && !object->Get<Window>() && !object->Get<Card>())
		object = object->Parent();
	return object;
}

}

void RecentPresses::Add(Vector2 point)
{
	std::erase_if(presses, [&](const Press &press) { return glm::distance(press.point, point) < tapDistance; });
	if (presses.size() == maxPresses)
		presses.erase(presses.begin());
	SceneObject *target = TargetAt(point);
	presses.push_back({.point = point, .target = target});
	if (SceneObject *pressed = WindowOf(target))
	{
		window = pressed;
		FollowWindow();
	}
}

void RecentPresses::Update()
{
	for (Press &press : presses)
		if (!HasChanged(press))
			press.changeTime.reset();
		else if (!press.changeTime)
			press.changeTime = app.clock.UnscaledTime();
	FollowWindow();
}

void RecentPresses::MarkReplaced(const SceneObject &object)
{
	for (Press &press : presses)
		if (press.target && press.target->IsDescendantOf(object))
		{
			press.isReplaced = true;
			press.changeTime = app.clock.UnscaledTime();
		}
}

bool RecentPresses::HasJustChangedAt(Vector2 point)
{
	const auto isMissed = [&](const Press &press)
	{
		return (glm::distance(press.point, point) < tapDistance || HasWindowCovered(press, point)) &&
			   HasChanged(press) && (!press.changeTime || IsRecent(*press.changeTime)) &&
			   (press.isReplaced || !IsTargetAt(press, point)); // it may only have moved
	};
	return std::ranges::any_of(presses, isMissed);
}

// A villager moves across the screen while the player walks up, and so do the impatient taps on them.
bool RecentPresses::HasWindowCovered(const Press &press, Vector2 point) const
{
	SceneObject *target = press.target;
	const auto *area = target ? target->Get<LayoutRect>() : nullptr;
	const bool isWorld = !press.target.Identity() || (area && area->Contains(point) && !WindowOf(target));
	if (!isWorld || &press != &presses.back())
		return false;
	const SceneObject *opened = WindowOf(TargetAt(point));
	return opened && opened == WindowOf(TargetAt(press.point));
}

bool RecentPresses::HasWindowJustClosedAt(Vector2 point) const
{
	return window.Identity() && !(window && window->IsActive()) && IsRecent(windowTime) &&
		   windowArea.Contains({point.x, ui.ScreenSize().y - point.y});
}

void RecentPresses::FollowWindow()
{
	if (!window || !window->IsActive())
		return;
	windowArea = window->Get<LayoutRect>()->ScreenRect();
	windowTime = app.clock.UnscaledTime();
}

SceneObject *RecentPresses::TargetAt(Vector2 point) const
{
	const Vector2 yDown{point.x, ui.ScreenSize().y - point.y};
	if (const Popup *popup = ui.ActivePopup(); popup && popup->PopupRect().Contains(yDown))
		return &ui.PopupOwner()->Self();
	const std::vector<SceneObject *> hits = ui.HitTestYDown(yDown);
	if (hits.empty())
		return nullptr;
	for (SceneObject *object = hits.front(); object; object = object->Parent())
		if (IsPressable(*object))
			return object;
	return WindowOf(hits.front());
}

bool RecentPresses::IsTargetAt(const Press &press, Vector2 point) const
{
	const SceneObject *now = TargetAt(point);
	return press.target.Identity() == (now ? now->Identity() : 0);
}

bool RecentPresses::HasChanged(const Press &press) const
{
	return press.isReplaced || !IsTargetAt(press, press.point);
}

// The press may lie anywhere in the last frame, which is long on a busy machine.
bool RecentPresses::IsRecent(double time) const
{
	return app.clock.UnscaledTime() - app.clock.UnscaledDeltaTime() - time < reactionTime;
}

}
