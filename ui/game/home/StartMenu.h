#pragma once

#include <map>
#include <string>

#include "engine/core/scene/Component.h"
#include "engine/net/transport/LanDiscovery.h"

namespace Talvaro
{

class InputField;
class Text;
class WalkSession;

// The main menu: play alone, host a LAN world, join one, or quit. Buttons call its operations.
class StartMenu : public Component
{
public:
	static void Describe(ClassInfo<StartMenu> &c);

	Ref<SceneObject> worldEntry; // template of a list entry
	Ref<SceneObject> window;     // LAN discovery runs while it is open
	Ref<SceneObject> worlds;     // parent of the list entries
	Ref<SceneObject> searching;  // shown while the list is empty
	Ref<InputField> address;
	Ref<Text> problem;

	void PlayAlone();
	void Host();
	void JoinAddress(); // from the address field: "name" or "name:port"
	void Quit();
	void Join(const std::string &host, int port);

protected:
	void OnStart() override;
	void OnUpdate() override;
	void OnDisable() override;

private:
	WalkSession &Session();
	LanDiscovery &Discovery();
	void SearchWorlds();
	void StopSearching();
	void OnWorldFound(const RemoteEndPoint &endPoint, const std::string &name);
	void ShowStatus(const std::string &text);

	std::map<RemoteEndPoint, Ref<SceneObject>> found;
	bool isSearching = false;
};

// One world in the list.
class WorldEntry : public Component
{
public:
	static void Describe(ClassInfo<WorldEntry> &c);

	Ref<Text> title;
	void Show(StartMenu &menu, const RemoteEndPoint &endPoint, const std::string &name);
	void Join();

private:
	Ref<StartMenu> menu;
	RemoteEndPoint endPoint;
};

}
