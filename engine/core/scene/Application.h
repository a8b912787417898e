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

class RoutineScheduler;
class UpdateScheduler;

// The phases of a frame, in order. In each phase the engine's own work runs before the registered callbacks.
enum class FramePhase
{
	Network, // events and messages
	Input,   // pointer, keys and touches
	Physics, // per fixed step, after OnPhysicsStep: simulation and contact events
	Update,  // after OnUpdate
	Timers,  // due timers and routines
	Animation,
	InverseKinematics,
	LateUpdate, // after OnLateUpdate
	Send,       // replicated fields, remote calls and messages
	Render,
	End,       // before deferred destruction
	Destroyed, // after it, before the memory is freed; again if a callback has destroyed more
	Count,
};

// One peer (a player's game, a host or a server) with all of its mutable state. A process can run several in turn on
// one thread, so there are no globals: shared state is a field of the peer or a service obtained with Get.
class Application
{
public:
	struct Settings
	{
		std::string name = "Talvaro";
		std::shared_ptr<const ContentFiles> content; // null: loaded from the default folder
		std::string dataFolder;                      // for saves and preferences; empty: kept in memory
		std::vector<std::string> arguments;          // the command line, program first
		std::uint64_t seed = 0;                      // 0: a random seed
		bool hasGraphics = false;
		bool isMobile = false;
	};

	explicit Application(Settings settings);
	~Application(); // destroys all objects, with their OnDestroy callbacks
	Application(const Application &) = delete;
	Application &operator=(const Application &) = delete;

	// The peer that is running its frame or was last made current on this thread. Aborts if there is none.
	static Application &Current();
	static bool HasCurrent();
	void MakeCurrent();

	// Runs one frame covering `seconds` of real time. The game-time delta is clamped to a third of a second, so that a
	// hitch does not make the simulation jump.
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
	Event<> onQuit; // raised before shutdown begins

	// Service locator: the peer's single T, constructed on first use with T(Application &) or T(). Services are
	// destroyed with the peer, in reverse order of construction.
	template <class T> T &Get()
	{
		const std::size_t index = Detail::typeIndex<T>;
		if (index >= servicesByType.size())
			servicesByType.resize(index + 1);
		if (!servicesByType[index])
		{
			T *service;
			if constexpr (std::is_constructible_v<T, Application &>)
				service = new T(*this);
			else
				service = new T();
			servicesByType[index] = service;
			services.push_back({service, [](void *instance) { delete static_cast<T *>(instance); }, index});
		}
		return *static_cast<T *>(servicesByType[index]);
	}

	// Registers a callback for every frame (Physics: every fixed step) until `owner` or the peer is destroyed.
	void AddFrameCallback(FramePhase phase, std::function<void()> callback, Object *owner = nullptr);

	// Runs the callback on the main loop in this peer's next frame. Thread-safe.
	void Post(std::function<void()> callback);

	// A Post function that may outlive the peer. If the peer is destroyed first, the callback is invoked with null, on
	// any thread, so that it can clean up.
	std::function<void(std::function<void(Application *)>)> GetDispatcher();

	// Internal to the engine core.
	RoutineScheduler &GetRoutineScheduler() { return *routines; }
	UpdateScheduler &GetUpdateScheduler() { return *updates; }

private:
	struct Service
	{
		void *instance;
		void (*destroy)(void *);
		std::size_t index;
	};
	struct FrameCallback
	{
		std::function<void()> callback;
		Ref<Object> owner;
		bool hasOwner;
	};
	struct PostQueue;

	void RunPhase(FramePhase phase);

	std::unique_ptr<UpdateScheduler> updates;
	std::unique_ptr<RoutineScheduler> routines;
	std::shared_ptr<PostQueue> postQueue;
	std::vector<FrameCallback> frameCallbacks[static_cast<int>(FramePhase::Count)];
	std::vector<void *> servicesByType;
	std::vector<Service> services;
	bool quitting = false;
};

}
