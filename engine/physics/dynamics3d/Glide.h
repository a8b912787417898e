#pragma once

#include <utility>

#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

// Shows the object of a body between its last two places, so that it moves evenly on the screen whatever the frame
// rate. For the sources of this folder only.
class Glide
{
public:
	// After each physics step, and after the object was put somewhere, which is no way to glide along.
	void Step(const SceneObject &object) { before = std::exchange(now, PlaceOf(object)); }
	void Jump(const SceneObject &object) { now = PlaceOf(object); }

	// `turns`: the rotation is the body's, too.
	void Begin(SceneObject &object, float fraction, bool turns)
	{
		if (object.Position() != now.position || before.position == now.position)
			return; // put there, or at rest
		isOn = true;
		const bool isTurned = turns && object.Rotation() == now.rotation;
		object.SetPlace(Lerp(before.position, now.position, fraction),
						isTurned ? Slerp(before.rotation, now.rotation, fraction) : object.Rotation());
		shown = PlaceOf(object); // as it reads back
	}

	// Whoever moved or turned the object meanwhile keeps his way.
	void End(SceneObject &object, bool turns)
	{
		if (!std::exchange(isOn, false))
			return;
		if (object.Position() == shown.position)
			object.SetPosition(now.position);
		if (turns && object.Rotation() == shown.rotation)
			object.SetRotation(now.rotation);
	}

	bool IsOn() const { return isOn; }

private:
	struct Place
	{
		Vector3 position = Zero;
		Quaternion rotation = NoRotation;
	};
	static Place PlaceOf(const SceneObject &object) { return {object.Position(), object.Rotation()}; }

	Place before, now, shown;
	bool isOn = false;
};

}
