/*
 * Checks that an event copes with listeners that change, vanish or throw while it is raised, and
 * that bindings written in JSON reach the right objects. Bell is both source and listener: its
 * methods leave traces in rings, tone and pointed, which the tests compare after each raise.
 */
#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

class Bell : public Component
{
public:
	static void Describe(ClassInfo<Bell> &c)
	{
		c.Base<Component>();
		c.MainField<&Bell::tone>();
		c.Fields<&Bell::onRing, &Bell::onTone>();
		c.Methods<&Bell::Ring, &Bell::SetTone, &Bell::Point>();
	}
	int tone = 0, rings = 0;
	Ref<Bell> pointed;
	Event<> onRing;
	Event<int> onTone;
	void Ring()
	{
		++rings;
		onRing();
	}
	void SetTone(int value) { tone = value; }
	void Point(Ref<Bell> at) { pointed = at; }
	void RemoveItself()
	{
		++rings;
		onRing.Remove(this, &Bell::RemoveItself);
		onRing(); // re-entrant raise over the remaining listeners
	}
};

TEST(Event, ToleratesChangesDuringARaise)
{
	TestPeer peer;
	auto &source = peer.Make<Bell>(), &a = peer.Make<Bell>(), &b = peer.Make<Bell>();
	a.onRing.Add(&a, &Bell::RemoveItself);
	// The listener removes itself and raises again into an empty list, so the second raise finds
	// nobody and rings stays 1.
	a.onRing();
	a.onRing();
	EXPECT_EQ(a.rings, 1);

	source.onRing.Add(&b, &Bell::Ring);
	source.onRing.Add(&b, &Bell::Ring);
	source.onRing.Add(&a, [&] { b.Self().Destroy(); });
	source.onRing.Add(&b, &Bell::Ring); // destroyed before its turn
	// The raise below has no try block, so the event itself has to stop this exception.
	source.onRing.Add(nullptr, [] { throw 1; });
	source.onRing.Add(&source, &Bell::Ring);
	source.onRing.Remove(&source, &Bell::Ring);
	source.onRing();
	EXPECT_EQ(b.rings, 2);
	EXPECT_EQ(source.rings, 0);
}

TEST(Event, CallsContentBindings)
{
	RegisterClasses<Bell>();
	TestPeer peer({{"Tower.json", R"json({
		"Bell": {"onRing": ["Small.SetTone(5)", "Small.Point(Other)", "Small.Ring"], "onTone": "Small.SetTone"},
		"children": {"Small": {"Bell": 1}, "Other": {"Bell": {"onRing": "Ring"}}}
	})json"}});
	ASSERT_TRUE(peer->content.Problems().empty());
	auto &tower = peer.Make<Bell>("Tower");
	auto *small = tower.Self().Child("Small")->Get<Bell>();
	EXPECT_EQ(small->tone, 1);
	tower.Ring();
	EXPECT_EQ(small->tone, 5);
	EXPECT_EQ(small->rings, 1);
	EXPECT_EQ(small->pointed, tower.Self().Child("Other")->Get<Bell>()); // remapped to the instance
	tower.onTone(9);
	EXPECT_EQ(small->tone, 9);
	// Bindings from JSON stay, so the next raise still takes rings from 1 to 2.
	tower.onRing.RemoveRuntimeListeners();
	tower.onRing();
	EXPECT_EQ(small->rings, 2);
}

}
