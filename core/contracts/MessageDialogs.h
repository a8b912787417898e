#pragma once

#include <functional>
#include <string>
#include <utility>

namespace Talvaro
{

// A message with its buttons; each may have an action.
struct MessageDialog
{
	std::string title, description;
	bool showButtonOkay = true, showButtonYes = false, showButtonNo = false, showButtonCancel = false;
	std::function<void()> onClickOkay, onClickYes, onClickNo, onClickCancel;
};

// The game's one message dialog: app.Get<MessageDialogs>(). The windows fill it in; a new message takes the place of
// the one before.
struct MessageDialogs
{
	std::function<void(MessageDialog)> show;

	// With an OK button. Does nothing without a window to show it.
	void Say(std::string title, std::string description) const
	{
		if (show)
			show({.title = std::move(title), .description = std::move(description)});
	}
};

}
