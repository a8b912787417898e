#include "ui/game/home/StartMenu.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/Window.h"
#include "session/lan/WalkSession.h"

namespace Talvaro
{

void StartMenu::Describe(ClassInfo<StartMenu> &c)
{
	c.Base<Component>();
	c.Field("worldEntry", &StartMenu::worldEntry);
	c.Field("window", &StartMenu::window);
	c.Field("worlds", &StartMenu::worlds);
	c.Field("searching", &StartMenu::searching);
	c.Field("address", &StartMenu::address);
	c.Field("problem", &StartMenu::problem);
	c.Method("PlayAlone", &StartMenu::PlayAlone);
	c.Method("Host", &StartMenu::Host);
	c.Method("JoinAddress", &StartMenu::JoinAddress);
	c.Method("Quit", &StartMenu::Quit);
}

WalkSession &StartMenu::Session()
{
	return WalkSession::Of(App());
}

LanDiscovery &StartMenu::Discovery()
{
	return Session().Self().GetOrAdd<LanDiscovery>();
}

void StartMenu::OnStart()
{
	// After a disconnect, show its reason.
	ShowStatus(Session().TakeDisconnectMessage());
}

void StartMenu::OnUpdate()
{
	const bool shouldSearch = window && window->IsActive();
	if (shouldSearch && App().Get<Input>().WasPressed(Key::Escape))
		return window->Get<Window>()->Close();
	if (shouldSearch == isSearching)
		return;
	isSearching = shouldSearch;
	shouldSearch ? SearchWorlds() : StopSearching();
}

void StartMenu::OnDisable()
{
	StopSearching();
}

void StartMenu::ShowStatus(const std::string &text)
{
	if (!problem)
		return;
	problem->SetText(text);
	problem->Self().SetActive(!text.empty());
}

void StartMenu::PlayAlone()
{
	if (!Session().StartHost(true))
		ShowStatus("The world could not be opened.");
}

void StartMenu::Host()
{
	WalkSession &session = Session();
	if (!session.OpenWorld(true))
		ShowStatus(FormatText("Port {0} is in use. Is another world open on this computer?",
							  std::to_string(session.networkPort)));
}

void StartMenu::SearchWorlds()
{
	LanDiscovery &discovery = Discovery();
	discovery.onReceivedBroadcast.Remove(this, &StartMenu::OnWorldFound);
	discovery.onReceivedBroadcast.Add(this, &StartMenu::OnWorldFound);
	discovery.StartClient();
}

void StartMenu::StopSearching()
{
	if (auto *session = App().scenes.First<WalkSession>())
		if (auto *discovery = session->Get<LanDiscovery>())
		{
			discovery->onReceivedBroadcast.Remove(this, &StartMenu::OnWorldFound);
			discovery->StopClient();
		}
}

void StartMenu::OnWorldFound(const RemoteEndPoint &endPoint, const std::string &name)
{
	if (found.contains(endPoint) || !worldEntry || !worlds)
		return;
	SceneObject &object = Instantiate(*worldEntry, {.parent = worlds});
	found[endPoint] = &object;
	object.Get<WorldEntry>()->Show(*this, endPoint, name);
	if (searching)
		searching->SetActive(false);
}

void StartMenu::JoinAddress()
{
	const std::string text(Trim(address ? address->GetText() : std::string()));
	if (text.empty())
		return ShowStatus("Write the address of the world first.");
	const auto colon = text.rfind(':');
	int port = Session().networkPort;
	if (colon != text.npos &&
		(!ParseNumber(std::string_view(text).substr(colon + 1), port) || port < 1 || port > 65535))
		return ShowStatus("Behind the colon stands the port, a number up to 65,535.");
	Join(text.substr(0, colon), port);
}

void StartMenu::Join(const std::string &host, int port)
{
	ShowStatus(FormatText("Looking for {0} …", host));
	Session().StartClient(host, port);
}

void StartMenu::Quit()
{
	App().Quit();
}

void WorldEntry::Describe(ClassInfo<WorldEntry> &c)
{
	c.Base<Component>();
	c.Field("title", &WorldEntry::title);
	c.Method("Join", &WorldEntry::Join);
}

void WorldEntry::Show(StartMenu &owner, const RemoteEndPoint &worldEndPoint, const std::string &name)
{
	menu = &owner;
	endPoint = worldEndPoint;
	if (title)
		title->SetText(name);
}

void WorldEntry::Join()
{
	if (menu)
		menu->Join(endPoint.address, endPoint.port);
}

}
