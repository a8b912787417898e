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

// The first choice: play alone, open one's world to others, join theirs, or quit. Its operations are called by buttons.
class StartMenu : public Component
{
public:
	static void Describe(ClassInfo<StartMenu> &c);

	Ref<SceneObject> worldEntry;      // for each world that was found
	Ref<SceneObject> window;          // while it is open, worlds are searched
	Ref<SceneObject> worlds;          // where the entries go
	Ref<SceneObject> searching;       // shown while there is none
	Ref<InputField> address;
	Ref<Text> problem;

	void PlayAlone();
	void Host();
	void JoinAddress(); // what the field says: "name" or "name:port"
	void Quit();
	void Join(const std::string &host, int port);

protected:
	void OnStart() override;
	void OnFrame() override;
	void OnDisable() override;

private:
	WalkSession &Session();
	LanDiscovery &Discovery();
	void SearchWorlds();
	void StopSearching();
	void WorldFound(const RemoteEndPoint &place, const std::string &name);
	void Say(const std::string &text);

	std::map<RemoteEndPoint, Ref<SceneObject>> found;
	bool isSearching = false;
};

// One world in the list.
class WorldEntry : public Component
{
public:
	static void Describe(ClassInfo<WorldEntry> &c);

	Ref<Text> title;
	void Show(StartMenu &menu, const RemoteEndPoint &place, const std::string &name);
	void Join();

private:
	Ref<StartMenu> menu;
	RemoteEndPoint place;
};

}
