#pragma once

#include <initializer_list>
#include <utility>

#include "core/language/TextKeys.h"
#include "server/mmo/client/MMOClientInstance.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro::MMO
{

// Whether the central link is up and a request awaits its response. Windows send nothing meanwhile, so that a double
// click is one request.
bool IsAwaitingCentral();
// The session, if a window may send a request now; else null.
MMOClientInstance *IdleCentralSession();

// A callback that passes a response to `window`. It is dropped if the window is gone or closed, or if the link has
// ended: that times all requests out, and the player has been told the real reason.
template <class Window, class Response>
ResponseCallback<Response> RespondTo(Window &window, void (Window::*handler)(AckResponseCode, const Response &))
{
	return [self = Ref<Window>(&window), handler](AckResponseCode code, const Response &response)
	{
		const MMOClientInstance *client = MMOClientInstance::Singleton();
		if (self && self->IsVisible() && client && client->IsConnectedToCentralServer())
			((*self).*handler)(code, response);
	};
}

// Shows the error dialog for a request that timed out or was refused, and returns whether it did. An error that `texts`
// doesn't list has no description.
template <class Error>
bool ShowFailure(AckResponseCode code, Error error, std::initializer_list<std::pair<Error, TextKey>> texts)
{
	if (code == AckResponseCode::Timeout)
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_CONNECTION_TIMEOUT);
	else if (code == AckResponseCode::Error)
	{
		const auto found = std::ranges::find(texts, error, &std::pair<Error, TextKey>::first);
		UISceneGlobal::ShowErrorDialog(found != texts.end() ? found->second : TextKey(""));
	}
	else
		return false;
	return true;
}

}
