#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Random.h"
#include "engine/core/object/ClassType.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Clock.h"
#include "engine/core/scene/Scenes.h"

namespace Talvaro
{

class Routines;
class SceneSteps;

// The parts of a frame, in their order. The engine's own work of a part comes before what was added to it.
enum class FramePart
{
	Network,   // events and messages
	Input,     // pointer, keys and touches
	Physics,   // after each physics step of the components: simulation and its notices
	Frame,     // after the frame steps of the components
	Timers,    // due timers and routines
	Animation, // then inverse kinematics
	InverseKinematics,
	Late, // after the late steps of the components
	Send, // changed fields, calls and messages
	Draw,
	End, // before the destructions of the frame are carried out
	Count,
};

// One peer: a player's game, a host or a server, with everything that can change. A process can hold several, advanced
// in turn on one thread. What would be a global elsewhere is a member of the peer, or made by Get.
class Application
{
public:
	struct Settings
	{
		std::string name = "Talvaro";
		std::shared_ptr<const ContentFiles> content; // none: those of the default folder
		std::string dataFolder;                      // for saves and preferences; none: nothing is kept on disk
		std::vector<std::string> arguments;          // the command line, program first
		std::uint64_t seed = 0;                      // 0: a new one each time
		bool hasGraphics = false;
		bool isMobile = false;
	};

	explicit Application(Settings settings);
	~Application(); // ends everything that lives, every destroy step included
	Application(const Application &) = delete;
	Application &operator=(const Application &) = delete;

	// The peer that is being advanced, or was last made current. There must be one.
	static Application &Current();
	static bool HasCurrent();
	void MakeCurrent();

	// Advances the peer by one frame of so many seconds of real time. Game time moves on by a third of a second at
	// most, so that a hitch does not become a leap.
	void Frame(double seconds);
	// Runs frames at the target rate until the peer quits.
	void Run();
	void Quit() { quitting = true; }
	bool IsQuitting() const { return quitting; }

	Clock clock;
	Random random;
	Scenes scenes;
	Content content;
	Settings settings;
	int targetFrameRate = 60;
	Event<> onQuit; // before anything is taken down

	// The peer's one T, made by T(Application &) or T() when first asked for and dropped with the peer, last made
	// first.
	template <class T> T &Get()
	{
		const std::size_t index = Detail::typeIndex<T>;
		if (index >= parts.size())
			parts.resize(index + 1);
		if (!parts[index])
		{
			T *made;
			if constexpr (std::is_constructible_v<T, Application &>)
				made = new T(*this);
			else
				made = new T();
			parts[index] = made;
			owned.push_back({made, [](void *part) { delete static_cast<T *>(part); }, index});
		}
		return *static_cast<T *>(parts[index]);
	}

	// Work to be done in each frame (Physics: in each physics step) for as long as the peer, or `owner`, lives.
	void AddWork(FramePart part, std::function<void()> work, Object *owner = nullptr);

	// Runs on the main loop in this peer's next frame; may be called from any thread.
	void Post(std::function<void()> work);

	// The same for work that must be taken back when the peer has ended before it ran: it then gets none, on any
	// thread.
	std::function<void(std::function<void(Application *)>)> Poster();

	// Internal services of the engine core.
	Routines &GetRoutines() { return *routines; }
	SceneSteps &GetSteps() { return *steps; }

private:
	struct Owned
	{
		void *part;
		void (*drop)(void *);
		std::size_t index;
	};
	struct Work
	{
		std::function<void()> work;
		Ref<Object> owner;
		bool hasOwner;
	};
	struct Posted;

	void Do(FramePart part);

	std::unique_ptr<SceneSteps> steps;
	std::unique_ptr<Routines> routines;
	std::shared_ptr<Posted> posted;
	std::vector<Work> work[static_cast<int>(FramePart::Count)];
	std::vector<void *> parts;
	std::vector<Owned> owned;
	bool quitting = false;
};

}
