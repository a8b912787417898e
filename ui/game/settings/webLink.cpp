/*
 * Opens two configurable web addresses in the browser and hides the button of an address that is
 * empty. Visibility is decided once, on creation, while a click uses the address as it is then.
 */
#include "ui/game/settings/webLink.h"

#include "engine/core/scene/Application.h"
#include "engine/platform/Browser.h"
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

void webLink::Describe(ClassInfo<webLink> &c)
{
	c.Base<Component>();
	c.Fields<&webLink::boardUrl, &webLink::chatUrl, &webLink::boardButton, &webLink::chatButton>();
	c.Methods<&webLink::OpenBoard, &webLink::OpenChat>();
}

void webLink::OpenBoard()
{
	App().Get<Browser>().Open(boardUrl);
}

void webLink::OpenChat()
{
	App().Get<Browser>().Open(chatUrl);
}

void webLink::OnCreate()
{
	SetActive(boardButton, !boardUrl.empty());
	SetActive(chatButton, !chatUrl.empty());
	// Only if the board button is a direct child is this object taken for the row.
	if (boardUrl.empty() && chatUrl.empty() && boardButton && boardButton->Parent() == &Self())
		Self().SetActive(false); // an empty row would still take up a gap
}

}
