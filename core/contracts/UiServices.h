#pragma once

#include <functional>
#include <string>
#include <utility>

#include "engine/core/async/Routine.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

// The contents of a message dialog. Each button has an optional callback.
struct MessageDialog
{
	std::string title, description;
	bool showButtonOkay = true, showButtonYes = false, showButtonNo = false, showButtonCancel = false;
	std::function<void()> onClickOkay, onClickYes, onClickNo, onClickCancel;
};

// What the lower libraries need from the UI; one per peer, app.Get<UiServices>(). The UI sets the callbacks before the
// first scene loads. On a headless peer they stay empty: messages are logged and scenes load without an overlay.
struct UiServices
{
	// Opens the message dialog, replacing the message that it currently shows.
	std::function<void(MessageDialog)> showMessageDialog;
	// Loads a scene behind the loading overlay; completes when the overlay has closed.
	std::function<Routine(std::string sceneName)> loadScene;

	// Shows a message with only an OK button.
	void ShowMessage(std::string title, std::string description) const
	{
		if (showMessageDialog)
			showMessageDialog({.title = std::move(title), .description = std::move(description)});
		else
			LogInfo("[UiServices] {}: {}", title, description);
	}
};

}
