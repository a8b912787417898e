#pragma once

#include <optional>
#include <vector>

#include "engine/core/object/Object.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

class Application;
class SceneObject;
class Ui;

// Recognises a press that comes too late for what it was meant for: the second tap on an answer that has closed its
// dialog, on a tip that has made room for the next one, or a click on a window that closes at that moment. Neither
// widgets nor the world get such a press.
class RecentPresses
{
public:
	RecentPresses(Application &value, Ui &owner) : app(value), ui(owner) {}

	void Add(Vector2 point);
	// Once per frame, after the layout.
	void Update();
	// `object` now shows something that nobody can have read yet.
	void MarkReplaced(const SceneObject &object);
	// What moves under the pointer by the player's own hand doesn't count.
	void Clear() { presses.clear(); }

	// True if something else was at this point a moment ago, and was pressed there. The world may have been pressed
	// anywhere under the window that has come up.
	bool HasJustChangedAt(Vector2 point);
	// True if a window that had been pressed was open at this point a moment ago.
	bool HasWindowJustClosedAt(Vector2 point) const;

private:
	struct Press
	{
		Vector2 point;
		Ref<SceneObject> target; // the control or window that got it; null for the world
		bool isReplaced = false;
		std::optional<double> changeTime; // unscaled, as are all times here
	};

	void FollowWindow();
	// True if the last press was in the world, or on a phone's touch area, and a window now lies over it and `point`.
	bool HasWindowCovered(const Press &press, Vector2 point) const;
	SceneObject *TargetAt(Vector2 point) const;
	bool IsTargetAt(const Press &press, Vector2 point) const;
	bool HasChanged(const Press &press) const;
	bool IsRecent(double time) const;

	Application &app;
	Ui &ui;
	std::vector<Press> presses; // a few, since the other thumb may press meanwhile
	Ref<SceneObject> window;    // the one that was pressed last
	UiRect windowArea;
	double windowTime = 0.0; // when it was last open
};

}
