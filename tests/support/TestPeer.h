#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/scene/Application.h"
#include "tests/support/PeerScope.h"

namespace Talvaro
{

// A headless peer for tests, with content from strings or from content/, a seeded random generator and a manually
// stepped clock. A new peer becomes the current one. Accessors never switch the current peer; use a PeerScope.
//
//   TestPeer peer({{"Bell.json", R"({"Bell": {"tone": 3}})"}});
//   Bell &bell = peer.Make<Bell>("Bell");
//   peer.Run(0.5f);
class TestPeer
{
public:
	using Files = std::vector<std::pair<std::string, std::string>>;
	// With these files only. `settings` are taken but for the content.
	explicit TestPeer(const Files &files = {}, Application::Settings settings = {});
	// With the game's own content, and these files besides.
	static Application::Settings GameContent(const Files &more = {});
	template <std::same_as<Application::Settings> S> // no braces, which would also fit Files
	explicit TestPeer(S settings) : app(std::make_unique<Application>(std::move(settings)))
	{
	}

	Application &App() const { return *app; }
	Application &operator*() const { return *app; }
	Application *operator->() const { return app.get(); }

	// One frame of so many seconds, several, or as many as fill a time.
	void Frame(double seconds = 1.0 / 60.0)
	{
		const PeerScope scope(*app);
		app->Frame(seconds);
	}
	void Frames(int count, double seconds = 1.0 / 60.0)
	{
		while (count-- > 0)
			Frame(seconds);
	}
	void Run(double seconds, double step = 1.0 / 60.0);

	// A copy of a template, or an empty object with a component.
	SceneObject &Make(const std::string &templateName);
	template <class T> T &Make(const std::string &templateName) { return *Make(templateName).GetInChildren<T>(true); }
	template <class T> T &Make()
	{
		const PeerScope scope(*app);
		return SceneObject::Make(*app, "Test").Add<T>();
	}
	// The first T on an object of this name, or anywhere.
	template <class T> T *Find(const std::string &name)
	{
		SceneObject *object = app->scenes.Find(name, true);
		return object ? object->Get<T>() : nullptr;
	}
	template <class T> T *Find() { return app->scenes.First<T>(true); }

private:
	std::unique_ptr<Application> app;
};

}
