#pragma once

#include <functional>
#include <string>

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
};

}
