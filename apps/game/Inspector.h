#pragma once

#include <string>
#include <string_view>

#include "engine/core/content/Json.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class Application;

// `game --inspect`: tells UI automation what is on the screen. It only reads; input comes from the window as always.
//
// Each line of the standard input is a selector, such as "BagWindow/Slots/BagSlot". Its steps match active objects by
// name or by the class of a component, each at any depth below the one before. The answer is one line of JSON on the
// standard output, written at the end of a frame that began after the question:
//   scene    the name of the active scene
//   matches  one object for each widget or entity, with its `name` and its centre `x`, `y` in window pixels from the
//            top left. `isClickable` says that it is in view, not covered by another widget, and not disabled
//     widget   `texts`: labels, tooltips and input of it and its descendants, passwords masked; `isEditing`
//     entity   `title`, `isDead`; `right` and `ahead`: metres from the player, along the camera's axes on the ground
class Inspector final : public Object
{
public:
	explicit Inspector(Application &app);
	~Inspector() override;

private:
	void ReadSelectors();
	void WriteAnswers();
	Json Answer(std::string_view selector) const;

	Application &app;
	std::string input; // read, but not yet answered
};

}
