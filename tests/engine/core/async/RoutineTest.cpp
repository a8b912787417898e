/*
 * Tests coroutines that belong to components or to a peer: when each kind of wait resumes, how
 * results and exceptions reach the awaiting side, and how a routine ends early with its object or
 * its peer. Worker's routines show their progress in stage. Alive counts the locals in their
 * frames, so a count of 0 proves that the frames were destroyed and not just left suspended.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/core/object/Describe.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

struct Alive // counts live locals in coroutine frames
{
	static inline int count = 0;
	Alive() { ++count; }
	// Copies have to count as well, because the destructor runs for them too.
	Alive(const Alive &) { ++count; }
	~Alive() { --count; }
};

class Worker : public Component
{
public:
	static void Describe(ClassInfo<Worker> &c) { c.Base<Component>(); }
	int stage = 0;

	Routine Work()
	{
		const Alive alive;
		stage = 1;
		// A wait of zero doesn't give up the frame: stage is already 2 when the call to Work
		// returns.
		co_await Milliseconds{0};
		stage = 2;
		co_await NextFrame{};
		stage = 3;
		co_await Seconds{1.0f};
		stage = 4;
		stage = 5 + co_await Twice(10);
	}
	Task<int> Twice(int value)
	{
		co_await RealSeconds{0.5};
		co_return value * 2;
	}
	Routine StopItself()
	{
		const Alive alive;
		co_await NextFrame{};
		Self().SetActive(false);
		stage = 7;
		// Here the same wait does end the routine, because its object has become inactive; stage 8
		// is not reached.
		co_await Milliseconds{0};
		stage = 8;
	}
	Routine Repeat()
	{
		const Alive alive;
		while (true)
			co_await WaitFrame();
	}
	Routine CountFrames()
	{
		for (;; ++stage)
			co_await NextFrame{};
	}
	Routine WaitFrame() { co_await NextFrame{}; }
	// Starts a routine while the object is being destroyed. It has to be cancelled as well, or its
	// Alive would remain counted.
	void OnDestroy() override { static_cast<void>(Repeat()); }
	Routine WaitForWorker()
	{
		const Alive alive;
		stage = co_await OnWorker(
			[]
			{
				std::this_thread::sleep_for(std::chrono::milliseconds(20));
				return 42;
			});
	}
};

TEST(Routine, WaitsAndJoins)
{
	TestPeer peer;
	auto &worker = peer.Make<Worker>();
	const Routine work = worker.Work();
	EXPECT_EQ(worker.stage, 2);
	peer.Frame(0.01);
	EXPECT_EQ(worker.stage, 3);
	peer->clock.SetScale(0.5f);
	// At half speed the scaled second lasts 2 real ones: 1.9 are too few, and 0.2 more suffice.
	// RealSeconds ignores the scale, so 0.55 then cover the 0.5 in Twice, whose result of 20 makes
	// the stage 25.
	peer.Run(1.9, 0.05);
	EXPECT_EQ(worker.stage, 3);
	peer.Run(0.2, 0.05);
	EXPECT_EQ(worker.stage, 4);
	peer.Run(0.55, 0.05);
	EXPECT_EQ(worker.stage, 25);
	EXPECT_TRUE(work.IsDone());
	EXPECT_EQ(Alive::count, 0);

	// An empty handle counts as finished, and negative delays do not starve other timers.
	int turns = 0;
	const auto past = []() -> Routine
	{
		co_await Routine();
		while (true)
			co_await Seconds{-1.0f};
	};
	const auto count = [](int &turn) -> Routine
	{
		for (;; ++turn)
			co_await Seconds{0.01f};
	};
	static_cast<void>(count(turns));
	static_cast<void>(past());
	// A wait resumes at most once per frame, so there are 5 turns, although each frame is ten
	// times as long as the wait.
	peer.Frames(5, 0.1);
	EXPECT_EQ(turns, 5);
}

TEST(Routine, NextFrameNeverResumesInTheFrameThatBeganIt)
{
	for (const FramePhase phase : {FramePhase::Network, FramePhase::Update, FramePhase::LateUpdate})
	{
		TestPeer peer;
		auto &early = peer.Make<Worker>(), &worker = peer.Make<Worker>();
		early.CountFrames();
		// This starts the second counter within frame 1, in a different phase each time. It must
		// first resume in frame 2 and so stay one behind the counter started before any frame.
		peer->AddFrameCallback(phase,
							   [&]
							   {
								   if (peer->clock.FrameCount() == 1)
									   worker.CountFrames();
							   });
		for (int frame = 1; frame <= 3; ++frame)
		{
			peer.Frame();
			EXPECT_EQ(early.stage, frame);
			EXPECT_EQ(worker.stage, frame - 1);
		}
	}
}

TEST(Routine, IsCancelledWithItsObject)
{
	TestPeer peer;
	auto &worker = peer.Make<Worker>();
	const Routine work = worker.Work();
	static_cast<void>(worker.StopItself());
	static_cast<void>(worker.Repeat());
	bool wasStopped = false;
	// Awaiting a routine tells whether it ran to its end, so result becomes true if it was
	// cancelled. This watcher doesn't belong to the worker and therefore outlives its
	// deactivation.
	const auto watch = [](Routine other, bool &result) -> Routine { result = !co_await other; };
	static_cast<void>(watch(work, wasStopped));
	peer.Frame();
	EXPECT_EQ(worker.stage, 7); // it ran until its next suspension
	EXPECT_TRUE(wasStopped);
	peer.Frame();
	EXPECT_EQ(worker.stage, 7);
	EXPECT_EQ(Alive::count, 0);

	worker.Self().SetActive(true);
	const Routine waiting = worker.WaitForWorker();
	const Task<int> task = worker.Twice(1);
	worker.Self().Destroy();
	peer.Frame();
	// Longer than the 20 ms job on the worker thread, so its result arrives when the routine that
	// asked for it is already gone.
	std::this_thread::sleep_for(std::chrono::milliseconds(40));
	peer.Frame();
	EXPECT_EQ(Alive::count, 0);
	EXPECT_TRUE(waiting.IsDone());
	// A cancelled task counts as done but has no value, so asking for the result throws.
	ASSERT_TRUE(task.IsDone());
	EXPECT_THROW(task.Result(), std::runtime_error);
}

TEST(Routine, PropagatesResultsAndExceptions)
{
	TestPeer peer;
	const auto fail = []() -> Task<int>
	{
		co_await NextFrame{};
		throw std::runtime_error("on purpose");
	};
	std::string seen;
	const auto wait = [](Task<int> task, std::string &seen) -> Routine
	{
		try
		{
			co_await task;
		}
		catch (const std::exception &error)
		{
			seen = error.what();
		}
	};
	static_cast<void>(wait(fail(), seen));
	peer.Frame();
	EXPECT_EQ(seen, "on purpose");

	// Nested awaits of finished tasks must not overflow the stack.
	const auto nested = [](auto &self, int depth) -> Task<int>
	{
		if (depth == 0)
			co_return 0;
		co_return 1 + co_await self(self, depth - 1);
	};
	EXPECT_EQ(nested(nested, 500).Result(), 500);
	const auto loop = []() -> Task<int>
	{
		const auto one = []() -> Task<int> { co_return 1; };
		int sum = 0;
		// Each task is finished by the time it is awaited. If every await continued the loop
		// through a nested call, 200000 turns would exhaust the stack.
		for (int i = 0; i < 200000; ++i)
			sum += co_await one();
		co_return sum;
	};
	EXPECT_EQ(loop().Result(), 200000);
}

TEST(Routine, IsDestroyedBeforeThePeersServices)
{
	struct Shelf
	{
	};
	struct Ledger
	{
		Application &app;
		std::vector<int> lines = {1};
		explicit Ledger(Application &value) : app(value) {}
		~Ledger() { app.Get<Shelf>(); } // created during shutdown, and destroyed too
	};
	struct Entry
	{
		Ledger &ledger;
		// Uses the ledger while the coroutine frame is destroyed, so the frame has to go before
		// the service does.
		~Entry() { ledger.lines.push_back(2); }
	};
	TestPeer peer;
	const auto write = [](Application &app) -> Task<>
	{
		const Entry entry{app.Get<Ledger>()};
		// Far longer than the test runs, so the task is still suspended when its peer is replaced.
		co_await Seconds{1e6f};
	};
	const Task<> writing = write(*peer);
	peer = TestPeer();
	EXPECT_TRUE(writing.IsDone());
}

}
