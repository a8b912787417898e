#pragma once

#include "core/RegisterCore.h"
#include "core/game/GameInstance.h"
#include "tests/support/TestCharacters.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// A peer with a started game, built from the given content files. Unless they override it, the GameInstance has default
// settings and the home scene is empty.
class TestGame : public TestPeer
{
public:
	explicit TestGame(Files files = {}, Application::Settings settings = {})
		: TestPeer((Register(), WithDefaultFiles(std::move(files))), std::move(settings))
	{
		App().scenes.LoadNow("Start");
		Frames(3);
	}

	GameInstance &Game()
	{
		const PeerScope scope(App());
		return *GameInstance::Singleton();
	}
	template <class T> T &Data(const std::string &name) { return *App().content.Find<T>(name); }

private:
	static void Register()
	{
		RegisterCore();
		RegisterClasses<TestPlayer, TestMonster>();
	}
	static Files WithDefaultFiles(Files files)
	{
		const auto add = [&](const char *name, const char *text)
		{
			for (const auto &file : files)
				if (file.first == name)
					return;
			files.emplace_back(name, text);
		};
		add("GameInstance.json", R"({"GameInstance": {"homeScene": "Home"}})");
		add("scenes/Start.json", R"({"children": {"Game": "GameInstance"}})");
		add("scenes/Home.json", "{}");
		return files;
	}
};

}
