#include "engine/core/scene/Application.h"

#include <algorithm>
#include <mutex>
#include <random>
#include <thread>

#include "engine/core/async/RoutineScheduler.h"
#include "engine/core/scene/CurrentPeer.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

constinit thread_local Application *Detail::currentPeer = nullptr;

namespace
{

constexpr double longestFrame = 1.0 / 3.0;

std::uint64_t SeedFor(std::uint64_t wanted)
{
	if (wanted == 0)
		SecureRandomBytes(&wanted, sizeof wanted);
	return wanted;
}

}

// What other threads want done on the main loop. Outlives the peer while somebody may still post.
struct Application::Posted
{
	std::mutex mutex;
	std::vector<std::function<void(Application *)>> work;
	bool isClosed = false;
};

Application::Application(Settings value)
	: random(SeedFor(value.seed)), scenes(*this), content(*this), settings(std::move(value)),
	  steps(std::make_unique<SceneSteps>()), routines(std::make_unique<Routines>(*this)),
	  posted(std::make_shared<Posted>())
{
	MakeCurrent();
	if (!settings.content)
		settings.content = ContentFiles::Open(ContentFiles::DefaultFolder());
	content.Begin(settings.content);
}

Application::~Application()
{
	Application *const before = Detail::currentPeer;
	MakeCurrent();
	onQuit();
	scenes.EndAll();
	steps->EndAll();
	routines->EndAll(); // what they hold may still need the parts
	while (!owned.empty())
	{
		const Owned last = owned.back();
		owned.pop_back(); // dropping it may ask for another part
		last.drop(last.part);
		parts[last.index] = nullptr;
	}
	routines.reset();
	std::vector<std::function<void(Application *)>> left;
	{
		const std::lock_guard lock(posted->mutex);
		posted->isClosed = true;
		left.swap(posted->work);
	}
	for (const auto &item : left)
		item(nullptr);
	scenes.EndAll();
	steps->EndAll();
	content.End();
	Detail::currentPeer = before == this ? nullptr : before;
}

Application &Application::Current()
{
	if (!Detail::currentPeer)
	{
		LogError("[Application] There is no peer on this thread");
		std::abort();
	}
	return *Detail::currentPeer;
}

bool Application::HasCurrent()
{
	return Detail::currentPeer != nullptr;
}
void Application::MakeCurrent()
{
	Detail::currentPeer = this;
}

void Application::AddWork(FramePart part, std::function<void()> value, Object *owner)
{
	work[static_cast<int>(part)].push_back({std::move(value), owner, owner != nullptr});
}

std::function<void(std::function<void(Application *)>)> Application::Poster()
{
	return [queue = posted](std::function<void(Application *)> item)
	{
		{
			const std::lock_guard lock(queue->mutex);
			if (!queue->isClosed)
			{
				queue->work.push_back(std::move(item));
				return;
			}
		}
		item(nullptr);
	};
}

void Application::Post(std::function<void()> item)
{
	Poster()(
		[item = std::move(item)](Application *app)
		{
			if (app)
				item();
		});
}

void Application::Do(FramePart part)
{
	auto &list = work[static_cast<int>(part)];
	for (std::size_t i = 0; i < list.size(); ++i)
	{
		if (list[i].hasOwner && !list[i].owner)
		{
			list.erase(list.begin() + static_cast<std::ptrdiff_t>(i--));
			continue;
		}
		const auto run = list[i].work; // the list may grow meanwhile
		Detail::CallGuarded(list[i].owner, run);
	}
}

void Application::Frame(double seconds)
{
	MakeCurrent();
	seconds = std::max(seconds, 0.0);
	clock.unscaledDelta = static_cast<float>(seconds);
	clock.unscaledTime += seconds;
	const double scaled = std::min(seconds, longestFrame) * clock.scale;
	clock.delta = static_cast<float>(scaled);
	clock.time += scaled;
	++clock.frames;

	std::vector<std::function<void(Application *)>> items;
	{
		const std::lock_guard lock(posted->mutex);
		items.swap(posted->work);
	}
	for (const auto &item : items)
		Detail::CallGuarded(nullptr, [&] { item(this); });

	Do(FramePart::Network);
	Do(FramePart::Input);
	steps->Start();

	// Within a physics step the frame time is that of the step.
	clock.physicsLag += scaled;
	while (clock.physicsLag >= Clock::PhysicsStep - 1e-9)
	{
		clock.physicsLag -= Clock::PhysicsStep;
		clock.delta = static_cast<float>(Clock::PhysicsStep);
		steps->Start();
		steps->PhysicsStep();
		Do(FramePart::Physics);
	}
	clock.delta = static_cast<float>(scaled);

	steps->Start();
	steps->Frame();
	Do(FramePart::Frame);
	routines->Run();
	Do(FramePart::Timers);
	Do(FramePart::Animation);
	Do(FramePart::InverseKinematics);
	steps->LateFrame();
	Do(FramePart::Late);
	Do(FramePart::Send);
	Do(FramePart::Draw);
	Do(FramePart::End);
	steps->EndAll();
}

void Application::Run()
{
	using Time = std::chrono::steady_clock;
	auto last = Time::now();
	while (!quitting)
	{
		const auto now = Time::now();
		Frame(std::chrono::duration<double>(now - last).count());
		last = now;
		const auto next = now + std::chrono::duration_cast<Time::duration>(
									std::chrono::duration<double>(1.0 / std::max(targetFrameRate, 1)));
		std::this_thread::sleep_until(next);
	}
}

}
