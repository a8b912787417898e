/*
 * Pits four engine mechanisms against plainer equivalents: component updates, instantiation,
 * suspended and resuming routines, and Ref access. Each benchmark builds its own TestPeer, does
 * its setup outside the timed part and hands BenchReport a pair of callables to compare. Counter
 * is the workload throughout, cheap enough that the mechanism around it dominates. The report
 * collects the comparisons, and its status becomes the exit code.
 */
#include <coroutine>
#include <queue>
#include <vector>

#include "benches/BenchReport.h"
#include "engine/core/object/Describe.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

class Counter : public Component
{
public:
	static void Describe(ClassInfo<Counter> &c)
	{
		c.Base<Component>();
		// These three can be set from JSON, which BenchInstantiate relies on; count stays out
		// because it is only a running result.
		c.Fields<&Counter::step, &Counter::label, &Counter::next>();
	}
	int step = 1;
	long count = 0;
	std::string label;
	Ref<Counter> next;
	void OnUpdate() override { count += step; }
	// Has the same body as OnUpdate and is virtual too, so the baseline pays for the same work and
	// the same kind of call.
	virtual void Plain() { count += step; }
};

class Other : public Counter
{
public:
	static void Describe(ClassInfo<Other> &c) { c.Base<Counter>(); }
	void OnUpdate() override { count -= step; }
	void Plain() override { count -= step; }
};

void BenchUpdates(BenchReport &report)
{
	TestPeer peer;
	std::vector<Counter *> all;
	for (int i = 0; i < 20000; ++i)
		all.push_back(&SceneObject::Make(*peer, "Thing").Add<Counter>());
	// In a second pass, so that the calls of a class come in a row: whether the CPU can predict alternating targets
	// depends on where the linker puts them.
	for (int i = 0; i < 20000; ++i)
		all.push_back(&all[static_cast<std::size_t>(i)]->Self().Add<Other>());
	// An untimed frame first, so that work done once for the 40,000 new components is not charged
	// to updating.
	peer.Frame(0.0);
	report.Compare(
		"updating 20,000 objects / direct virtual calls", 2.0, [&] { peer.Frame(0.0); },
		[&]
		{
			for (Counter *counter : all)
				counter->Plain();
		},
		50);
}

void BenchInstantiate(BenchReport &report)
{
	std::string children;
	for (int i = 0; i < 19; ++i)
		children +=
			(i ? "," : "") + ("\"Part" + std::to_string(i)) + R"(": {"Counter": {"step": 3, "label": "a part"}})";
	RegisterClasses<Counter>();
	// One root and 19 parts make the 20 objects. The root's "next" names a part, so each copy also
	// has a reference to resolve.
	TestPeer peer({{"Whole.json", R"({"Counter": {"next": "Part7"}, "children": {)" + children + "}}"}});
	const SceneObject &original = *peer->content.Template("Whole");
	std::vector<SceneObject *> instances;
	// Called after the timing, so that neither side pays for destroying its copies.
	const auto clear = [&]
	{
		for (SceneObject *object : instances)
			object->Destroy();
		instances.clear();
		peer.Frame(0.0);
	};
	// Has to mirror the JSON above: the same 19 parts, values and link to Part7. A change to one
	// side alone would skew the ratio.
	const auto build = [&]() -> SceneObject &
	{
		SceneObject &whole = SceneObject::Make(*peer, "Whole");
		Counter &first = whole.Add<Counter>();
		for (int k = 0; k < 19; ++k)
		{
			Counter &part = SceneObject::Make(*peer, "Part" + std::to_string(k), &whole).Add<Counter>();
			part.step = 3;
			part.label = "a part";
			if (k == 7)
				first.next = &part;
		}
		return whole;
	};
	const auto measure = [&](auto make)
	{
		const double time = MeasureThreadCpu([&] { instances.push_back(&make()); }, 200);
		clear();
		return time;
	};
	report.CompareMedians(
		"instantiating 20 objects / building them in code", 1.5,
		[&]
		{
			return measure([&]() -> SceneObject & { return Instantiate(original); });
		},
		[&] { return measure(build); });
}

Routine Wait(double seconds, long &count)
{
	co_await RealSeconds{seconds};
	++count;
}

struct BareCoroutine // a minimal coroutine type, as the baseline
{
	struct promise_type
	{
		BareCoroutine get_return_object() { return {std::coroutine_handle<promise_type>::from_promise(*this)}; }
		std::suspend_always initial_suspend() noexcept { return {}; }
		// The frame frees itself when the body ends, so a handle must not be used again after its
		// resume.
		std::suspend_never final_suspend() noexcept { return {}; }
		void return_void() {}
		void unhandled_exception() {}
	};
	std::coroutine_handle<> handle;
};
BareCoroutine WaitBare(long &count)
{
	++count;
	co_return;
}

void BenchRoutines(BenchReport &report)
{
	long count = 0;
	TestPeer idle, busy;
	std::vector<Counter *> all;
	for (TestPeer *peer : {&idle, &busy})
		for (int i = 0; i < 20000; ++i)
			peer->Make<Counter>();
	{
		const PeerScope onBusy(*busy);
		// The shortest wait is a million seconds, so all the routines stay suspended through the
		// timed frames.
		for (int i = 0; i < 100000; ++i)
			static_cast<void>(Wait(1e6 + i, count));
	}
	idle.Frame(0.0);
	busy.Frame(0.0);
	report.Compare(
		"frame with 100,000 suspended routines / without", 1.1, [&] { busy.Frame(0.0); }, [&] { idle.Frame(0.0); },
		200);

	const PeerScope onIdle(*idle);
	report.CompareMedians(
		"resuming routines / bare coroutine priority queue", 3.0,
		[&]
		{
			// Scatters the delays: i = 1 gives 0.919 s, i = 2 gives 0.838 s. The longest is 0.999
			// s, so the single frame of 2 s passes them all.
			for (int i = 0; i < 100000; ++i)
				static_cast<void>(Wait(0.001 * (i * 7919 % 1000), count));
			return MeasureThreadCpu([&] { idle.Frame(2.0); });
		},
		[&]
		{
			using Entry = std::pair<double, std::coroutine_handle<>>;
			// A priority_queue puts its largest entry on top; the reversed comparison brings up
			// the earliest time instead.
			const auto later = [](const Entry &a, const Entry &b) { return a.first > b.first; };
			std::priority_queue<Entry, std::vector<Entry>, decltype(later)> queue(later);
			for (int i = 0; i < 100000; ++i)
				queue.push({0.001 * (i * 7919 % 1000), WaitBare(count).handle});
			return MeasureThreadCpu(
				[&]
				{
					while (!queue.empty())
					{
						// Copied before the pop, which destroys the entry that top refers to.
						const auto handle = queue.top().second;
						queue.pop();
						handle.resume();
					}
				});
		},
		11);
	DoNotOptimize(count);
}

void BenchRefs(BenchReport &report)
{
	TestPeer peer;
	std::vector<Counter *> pointers;
	std::vector<Ref<Counter>> references;
	for (int i = 0; i < 2000; ++i)
	{
		pointers.push_back(&peer.Make<Counter>());
		references.emplace_back(pointers.back());
	}
	long sum = 0;
	report.Compare(
		"dereferencing a Ref / raw pointer", 2.0,
		[&]
		{
			for (int round = 0; round < 100; ++round)
				for (const auto &reference : references)
					sum += reference->count;
		},
		[&]
		{
			for (int round = 0; round < 100; ++round)
				for (const Counter *pointer : pointers)
					sum += pointer->count;
		});
	// Using the sum keeps the compiler from dropping both loops as dead code.
	DoNotOptimize(sum);
}

}

int main()
{
	BenchReport report;
	BenchUpdates(report);
	BenchInstantiate(report);
	BenchRoutines(report);
	BenchRefs(report);
	return report.Status();
}
