/*
 * Checks the life of scene objects: the order of component callbacks, destruction, instantiation,
 * scene loading, change notices and cached transforms. Recorder writes each callback it receives
 * to the global list calls, then runs optional hooks through which a test interferes in the middle
 * of a callback. A test acts, often by running a frame of chosen length, and compares what Take
 * returns with the expected list. The last two tests need no Recorder and compare positions,
 * versions and notices instead.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/UpdatePhases.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

std::vector<std::string> calls; // the callbacks received, in order

class Recorder : public Component
{
public:
	static void Describe(ClassInfo<Recorder> &c)
	{
		c.Base<Component>();
		c.Field("friend", &Recorder::other);
	}
	Ref<Recorder> other;
	std::function<void(const std::string &)> onCallback;
	// Being static, this outlives a test while its lambda may capture locals, so whoever sets it
	// has to clear it; the fixture also resets it.
	static inline std::function<void(Recorder &, const std::string &)> onAnyCallback; // receives "<object> <callback>"

	void OnCreate() override { Record("create"); }
	void OnEnable() override { Record("enable"); }
	void OnStart() override { Record("start"); }
	void OnUpdate() override { Record("frame"); }
	void OnLateUpdate() override { Record("late"); }
	void OnPhysicsStep() override { Record("physics"); }
	void OnDisable() override { Record("disable"); }
	void OnDestroy() override { Record("destroy"); }

private:
	void Record(const std::string &what)
	{
		// Recorded before the hooks run, so the entry is there even if a hook throws or destroys
		// this object, and anything the hook causes is listed after it.
		calls.push_back(Self().Name() + " " + what);
		if (onCallback)
			onCallback(what);
		if (onAnyCallback)
			onAnyCallback(*this, calls.back());
	}
};

class Follower : public Recorder
{
public:
	static void Describe(ClassInfo<Follower> &c)
	{
		c.Base<Recorder>();
		// Puts a Follower's late update after that of plain Recorders: Eye comes first in Yard,
		// yet "Eye late" comes last.
		c.SetLateUpdateOrder(LateUpdateOrder::Cameras);
	}
};

class SceneTest : public testing::Test
{
protected:
	SceneTest()
	{
		RegisterClasses<Recorder, Follower>();
		// The list is global and may still hold callbacks from an earlier test.
		calls.clear();
		Recorder::onAnyCallback = nullptr;
	}
	// Empties the list as well, so each expectation covers just the calls since the previous Take.
	std::vector<std::string> Take() { return std::exchange(calls, {}); }
	using Calls = std::vector<std::string>;
};

TEST_F(SceneTest, RunsCallbacksInOrder)
{
	TestPeer peer({{"scenes/Yard.json", R"({"children": {
		"Eye": {"Follower": {}},
		"A": {"Recorder": {}, "children": {"Inner": {"Recorder": {}}}},
		"B": {"Recorder": {"enabled": false}},
		"Off": {"active": false, "Recorder": {}}
	}})"}});
	peer->scenes.LoadNow("Yard");
	// All objects are created before the first is enabled. B's component is disabled, so it is
	// created but not enabled; Off is inactive and gets no callback until it is activated.
	EXPECT_EQ(Take(),
			  (Calls{"Eye create", "A create", "Inner create", "B create", "Eye enable", "A enable", "Inner enable"}));
	// Long enough for one physics step, while the frame of 0.001 further down has none.
	peer.Frame(0.02);
	EXPECT_EQ(Take(), (Calls{"Eye start", "A start", "Inner start", "Eye physics", "A physics", "Inner physics",
							 "Eye frame", "A frame", "Inner frame", "A late", "Inner late", "Eye late"}));

	peer->scenes.Find("A")->SetActive(false);
	EXPECT_EQ(Take(), (Calls{"A disable", "Inner disable"}));
	peer->scenes.Find("Off", true)->SetActive(true);
	peer.Find<Recorder>("B")->SetEnabled(true);
	EXPECT_EQ(Take(), (Calls{"Off create", "Off enable", "B enable"}));
	peer.Frame(0.001);
	// Starts follow the order of enabling, Off before B, while updates follow the order in the
	// scene, B before Off.
	EXPECT_EQ(Take(),
			  (Calls{"Off start", "B start", "Eye frame", "B frame", "Off frame", "B late", "Off late", "Eye late"}));

	peer->scenes.Unload();
	// A and Inner were already disabled with A, so they are destroyed without a second disable.
	EXPECT_EQ(Take(), (Calls{"Eye disable", "Eye destroy", "A destroy", "Inner destroy", "B disable", "B destroy",
							 "Off disable", "Off destroy"}));
}

TEST_F(SceneTest, SkipsComponentsDisabledMidFrame)
{
	TestPeer peer;
	auto &first = peer.Make<Recorder>(), &second = peer.Make<Recorder>(), &third = peer.Make<Recorder>();
	first.Self().SetName("1");
	second.Self().SetName("2");
	third.Self().SetName("3");
	// Gets the starts out of the way, so that the next list shows the disturbed frame alone.
	peer.Frame(0.001);
	Take();
	// The first deactivates the second and itself, adds a component to the third and throws. The rest is unaffected.
	first.onCallback = [&](const std::string &call)
	{
		// Deactivating the first object calls this hook again with "disable"; without this check
		// it would start over.
		if (call != "frame")
			return;
		second.Self().SetActive(false);
		first.Self().SetActive(false);
		third.Self().Add<Follower>();
		throw std::runtime_error("on purpose");
	};
	peer.Frame(0.001);
	// The added Follower is created and enabled at once but joins the updates in the next frame,
	// where each of the third object's two components reports its own "frame" and "late".
	EXPECT_EQ(Take(), (Calls{"1 frame", "2 disable", "1 disable", "3 create", "3 enable", "3 frame", "3 late"}));
	peer.Frame(0.001);
	EXPECT_EQ(Take(), (Calls{"3 start", "3 frame", "3 frame", "3 late", "3 late"}));
}

TEST_F(SceneTest, PausedCallbacksComeBackWhenResumedOrEnabledAnew)
{
	TestPeer peer;
	auto &first = peer.Make<Recorder>(), &second = peer.Make<Recorder>();
	first.Self().SetName("1");
	second.Self().SetName("2");
	peer.Frame(0.02);
	Take();
	UpdateScheduler &scheduler = peer->GetUpdateScheduler();
	scheduler.Pause(first, LateUpdatePhase | FixedUpdatePhase);
	peer.Frame(0.02);
	// OnUpdate is in neither of the paused phases, so "1 frame" remains.
	EXPECT_EQ(Take(), (Calls{"2 physics", "1 frame", "2 frame", "2 late"}));
	first.onCallback = [&](const std::string &call)
	{
		if (call == "frame")
			scheduler.Resume(first, LateUpdatePhase);
	};
	peer.Frame(0.02);
	// Resumed during the update, the late callback comes back within the same frame. Physics was
	// not resumed and stays away.
	EXPECT_EQ(Take(), (Calls{"2 physics", "1 frame", "2 frame", "1 late", "2 late"}));
	first.onCallback = nullptr;
	// Disabling and enabling drops the pause that is left, so "1 physics" returns without a call
	// to Resume.
	first.SetEnabled(false);
	first.SetEnabled(true);
	Take();
	peer.Frame(0.02);
	EXPECT_EQ(Take(), (Calls{"1 physics", "2 physics", "1 frame", "2 frame", "1 late", "2 late"}));
}

TEST_F(SceneTest, ToleratesHierarchyChangesInCallbacks)
{
	const TestPeer::Files files = {{"P.json", R"({"Recorder": {}, "children": {
		"A": {"Recorder": {}}, "B": {"Recorder": {}}, "C": {"Recorder": {}}}})"}};
	// Makes the object a root of its own. B, leaving during its creation, is then enabled after C,
	// is not touched when P is deactivated, and gets its disable only on unloading.
	const auto leave = [](Recorder &recorder) { recorder.Self().SetParent(nullptr); };
	const auto end = [](Recorder &recorder) { recorder.Self().DestroyNow(); };
	const auto destroyRoot = [](Recorder &recorder) { recorder.Self().Root().DestroyNow(); };
	// Reverses the deactivation while P is still being told of it, so the children never notice:
	// the list is "P disable", "P enable".
	const auto reactivate = [](Recorder &recorder) { recorder.Self().SetActive(true); };
	const auto makeAnother = [](Recorder &recorder) { Instantiate(*recorder.App().content.Template("P")); };
	// When the callback named by at arrives, what is done to its receiver. The three lists are the
	// calls expected from making P, deactivating it and unloading the scene, in that order.
	const struct
	{
		const char *at;
		std::function<void(Recorder &)> what;
		Calls made, deactivated, ended;
	} cases[] = {
		{"B create",
		 leave,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "C enable", "B enable"},
		 {"P disable", "A disable", "C disable"},
		 {"P destroy", "A destroy", "C destroy", "B disable", "B destroy"}},
		{"A create",
		 end,
		 {"P create", "A create", "A destroy", "B create", "C create", "P enable", "B enable", "C enable"},
		 {"P disable", "B disable", "C disable"},
		 {"P destroy", "B destroy", "C destroy"}},
		{"A disable",
		 end,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "B enable", "C enable"},
		 {"P disable", "A disable", "A destroy", "B disable", "C disable"},
		 {"P destroy", "B destroy", "C destroy"}},
		{"P disable",
		 destroyRoot,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "B enable", "C enable"},
		 {"P disable", "P destroy", "A disable", "A destroy", "B disable", "B destroy", "C disable", "C destroy"},
		 {}},
		{"P disable",
		 reactivate,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "B enable", "C enable"},
		 {"P disable", "P enable"},
		 {"P disable", "A disable", "B disable", "C disable", "P destroy", "A destroy", "B destroy", "C destroy"}},
		{"B destroy",
		 destroyRoot,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "B enable", "C enable"},
		 {"P disable", "A disable", "B disable", "C disable"},
		 {"P destroy", "A destroy", "B destroy", "C destroy"}},
		{"C destroy", // the scene is still unloaded completely
		 makeAnother,
		 {"P create", "A create", "B create", "C create", "P enable", "A enable", "B enable", "C enable"},
		 {"P disable", "A disable", "B disable", "C disable"},
		 {"P destroy", "A destroy", "B destroy", "C destroy"}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.at);
		TestPeer peer(files);
		Recorder::onAnyCallback = [&](Recorder &recorder, const std::string &call)
		{
			// Compared before acting, because the action can record more calls and so move the
			// string that call refers to.
			if (call == c.at)
				c.what(recorder);
		};
		SceneObject &made = peer.Make("P");
		EXPECT_EQ(Take(), c.made);
		// The object may be gone after this line, as when "P disable" destroys the root, so made
		// is not used again.
		made.SetActive(false);
		EXPECT_EQ(Take(), c.deactivated);
		peer->scenes.Unload();
		EXPECT_EQ(Take(), c.ended);
		EXPECT_TRUE(peer->scenes.Roots().empty());
		// A frame after unloading would trip over anything still scheduled for the destroyed
		// objects.
		peer.Frame();
		Recorder::onAnyCallback = nullptr;
	}
}

TEST_F(SceneTest, DestroysAtTheEndOfTheFrame)
{
	TestPeer peer;
	auto &parent = SceneObject::Make(*peer, "Parent");
	auto &child = SceneObject::Make(*peer, "Child", &parent);
	const Ref<Recorder> recorder = &child.Add<Recorder>();
	const Ref<SceneObject> object = &child;
	const Ref<SceneObject> copyOfReference = object;
	Take();
	// References read as null from here on, but the object stays active and in its parent's list
	// until the frame ends.
	child.Destroy();
	EXPECT_EQ(recorder, nullptr);
	EXPECT_FALSE(object);
	EXPECT_EQ(object, copyOfReference);
	// A reference to a destroyed object keeps its identity, so it still differs from one that was
	// never set and equals its own copy.
	EXPECT_NE(object.Identity(), 0u);
	EXPECT_EQ(parent.Children().size(), 1u);
	EXPECT_TRUE(child.IsActive());
	peer.Frame(0.02);
	EXPECT_EQ(Take(), (Calls{"Child disable", "Child destroy"})); // OnStart is never called
	EXPECT_TRUE(parent.Children().empty());

	// Reparenting does not rescue the child of an object that is pending destruction.
	auto &other = SceneObject::Make(*peer, "Other");
	SceneObject::Make(*peer, "Moved", &other).Add<Recorder>();
	other.Destroy();
	other.Child(0)->SetParent(nullptr);
	peer.Frame();
	EXPECT_FALSE(peer->scenes.Find("Moved"));

	// Nor does the activation of its parent.
	auto &dying = SceneObject::Make(*peer, "Dying", &parent);
	Ref<SceneObject> late;
	// The hook is set once Add has returned, so it sees the calls of the destruction and not
	// "create" or "enable".
	dying.Add<Recorder>().onCallback = [&](const std::string &what)
	{
		parent.SetActive(false);
		parent.SetActive(true);
		EXPECT_FALSE(dying.IsActive()) << what;
		// An object made under a dying parent has to go with it, so late is null after DestroyNow.
		late = &SceneObject::Make(*peer, "Late", &dying);
	};
	dying.DestroyNow();
	EXPECT_FALSE(late);

	auto &now = parent.Add<Recorder>();
	now.DestroyNow();
	EXPECT_EQ(parent.Get<Recorder>(), nullptr);
	parent.Destroy(1.0f);
	// With a delay the reference stays valid until the time is up: alive after 0.9 s, gone after
	// 1.1 s.
	const Ref<SceneObject> later = &parent;
	peer.Run(0.9);
	EXPECT_TRUE(later);
	peer.Run(0.2);
	EXPECT_FALSE(later);
}

TEST_F(SceneTest, InstantiateRemapsInternalReferences)
{
	TestPeer peer({{"Pair.json", R"({"Recorder": {"friend": "Other"},
		"children": {"Other": {"position": [1, 2, 3], "Recorder": {"friend": "Pair"}}}})"}});
	SceneObject &made = Instantiate(*peer->content.Template("Pair"), Vector3(10, 0, 0), FromEuler({0, 90, 0}));
	auto *outer = made.Get<Recorder>(), *inner = made.Child("Other")->Get<Recorder>();
	EXPECT_EQ(outer->other, inner);
	EXPECT_EQ(inner->other, outer);
	// The turn by 90 degrees takes z to x and x to -z, so (1, 2, 3) becomes (3, 2, -1), and the
	// offset of 10 makes x 13.
	EXPECT_NEAR(Distance(inner->Position(), {13, 2, -1}), 0, 1e-5f);
	EXPECT_EQ(made.Template(), peer->content.Template("Pair"));
	EXPECT_EQ(made.TemplateId(), Content::TemplateId("Pair"));

	// A live object can be instantiated too, here inactive and under a parent.
	Take();
	// The copy is placed under its own source, yet has to contain only what made held before.
	SceneObject &second = Instantiate(made, {.parent = &made, .active = false});
	EXPECT_EQ(second.Get<Recorder>()->other, second.Child("Other")->Get<Recorder>());
	EXPECT_EQ(Take(), Calls{});
	second.SetActive(true);
	// Create and enable for each of the two Recorders; both wait until the inactive copy is
	// activated.
	EXPECT_EQ(Take().size(), 4u);
}

TEST_F(SceneTest, ManyPeersSideBySide)
{
	const auto files = ContentFiles::Make({{"scenes/One.json", R"({"children": {"A": {"Recorder": {}}}})"}});
	Application::Settings settings;
	settings.content = files;
	settings.seed = 7;
	for (int round = 0; round < 1000; ++round)
	{
		TestPeer peers[3] = {TestPeer(settings), TestPeer(settings), TestPeer(settings)};
		for (int i = 0; i < 3; ++i)
		{
			peers[i]->scenes.Load("One");
			// The frame length differs per peer, so clocks that got mixed up would show: peer 1
			// runs 3 frames of 0.02 and has to read 0.06.
			peers[i].Frames(3, 0.01 * (i + 1));
		}
		// Equal seeds give equal values, whatever the peer between them does.
		ASSERT_FLOAT_EQ(peers[0]->random.Value(), peers[2]->random.Value());
		ASSERT_NEAR(peers[1]->clock.Time(), 0.06, 1e-9);
		ASSERT_NE(peers[0].Find<Recorder>(), peers[1].Find<Recorder>());
		calls.clear();
	}
	TestPeer host(settings);
	{
		const TestPeer guest(settings);
		host->MakeCurrent(); // not scoped: the guest's destructor must leave another current peer alone
	}
	EXPECT_EQ(&Application::Current(), &*host);
}

TEST_F(SceneTest, KeepsObjectsAcrossScenes)
{
	TestPeer peer({{"scenes/One.json", R"({"children": {"A": {}, "Stays": {}}})"},
				   {"scenes/Two.json", R"({"children": {"B": {}}})"}});
	peer->scenes.LoadNow("One");
	peer->scenes.MakePersistent(*peer->scenes.Find("Stays"));
	const SceneLoad load = peer->scenes.Load("Two");
	// Load only requests the scene; the frames below carry it out.
	EXPECT_FALSE(load.IsDone());
	peer.Frames(3);
	EXPECT_TRUE(load.IsDone());
	EXPECT_EQ(peer->scenes.ActiveName(), "Two");
	EXPECT_TRUE(peer->scenes.Find("Stays"));
	EXPECT_TRUE(peer->scenes.Find("B"));
	EXPECT_FALSE(peer->scenes.Find("A"));
	const SceneLoad missing = peer->scenes.Load("Three");
	peer.Frames(3);
	EXPECT_TRUE(missing.HasFailed());
	// A failed load leaves the current scene in place.
	EXPECT_EQ(peer->scenes.ActiveName(), "Two");
}

TEST_F(SceneTest, NotifiesWatchers)
{
	struct Watcher final : ObjectWatcher
	{
		std::vector<ObjectChange> changes;
		void ObjectChanged(SceneObject &, ObjectChange change) override { changes.push_back(change); }
		std::vector<ObjectChange> Take() { return std::exchange(changes, {}); }
	} one, two;
	using enum ObjectChange;
	using Changes = std::vector<ObjectChange>;

	TestPeer peer;
	SceneObject &parent = SceneObject::Make(*peer, "Parent");
	SceneObject &child = SceneObject::Make(*peer, "Child", &parent);
	child.Watch(one);
	child.Watch(two);
	parent.SetPosition({1, 2, 3});
	EXPECT_EQ(one.Take(), Changes{Transform});
	child.SetLayer(3);
	EXPECT_EQ(one.Take(), Changes{Layer});
	child.Add<Recorder>().DestroyNow();
	EXPECT_EQ(one.Take(), (Changes{Components, Components}));
	child.Unwatch(one);
	// Drops what two has gathered so far, since only one was emptied after each step.
	two.Take();
	child.SetParent(nullptr);
	// Other changes may be reported along with this one, so the list is not compared as a whole.
	EXPECT_THAT(two.Take(), testing::Contains(Hierarchy));
	EXPECT_EQ(one.Take(), Changes{});
	child.Unwatch(two);
}

}

TEST(SceneObject, CachedTransformsStayCurrentThroughRandomChanges)
{
	struct Node final : ObjectWatcher
	{
		SceneObject *object = nullptr;
		bool isWatching = false, wasNotified = false;
		Vector3 seenPosition = Zero; // at the last reading of the version
		std::optional<std::uint32_t> seenVersion;
		void ObjectChanged(SceneObject &, ObjectChange change) override
		{
			wasNotified |= change == ObjectChange::Transform;
		}
	};
	// The reference result, worked out anew from the parents. Adding local positions is enough
	// because no node here is rotated or scaled.
	const auto uncachedPosition = [](const SceneObject *object)
	{
		Vector3 sum = Zero;
		for (; object; object = object->Parent())
			sum += object->LocalPosition();
		return sum;
	};
	TestPeer peer;
	// The size must not change later: watchers are registered by address, and the index of a node
	// is computed from its place in the vector.
	std::vector<Node> nodes(12);
	for (Node &node : nodes)
		node.object = &SceneObject::Make(*peer, "Node");
	for (int step = 0; step < 50000; ++step)
	{
		Node &node = nodes[peer->random.Range(0, 12)];
		switch (peer->random.Range(0, 6))
		{
		case 0: // the parent comes earlier, so there are no cycles
			if (const int parent = peer->random.Range(-1, 12); parent < &node - nodes.data())
				node.object->SetParent(parent < 0 ? nullptr : nodes[parent].object, step % 4 == 0);
			break;
		case 1:
			// A watched node is always unwatched, an unwatched one is watched only in every fourth
			// step. So many moves meet unwatched nodes, whose updates could be skipped.
			if (std::exchange(node.isWatching, !node.isWatching && step % 4 == 0))
				node.object->Unwatch(node);
			else if (node.isWatching)
				node.object->Watch(node);
			break;
		case 2:
			EXPECT_EQ(node.object->Position(), uncachedPosition(node.object)) << step;
			break;
		case 3:
			// An unchanged version promises an unchanged position. The first reading has no
			// earlier version, so the empty optional compares unequal and nothing is checked.
			if (const auto version = node.object->TransformVersion();
				std::exchange(node.seenVersion, version) == version)
				EXPECT_EQ(node.seenPosition, uncachedPosition(node.object)) << step;
			node.seenPosition = uncachedPosition(node.object);
			break;
		// Values 3 to 5, so about half of the steps are moves.
		default:
			for (Node &other : nodes)
				other.wasNotified = false;
			// Whole numbers keep the float sums exact, which lets the checks use EXPECT_EQ.
			node.object->SetLocalPosition({static_cast<float>(peer->random.Range(-99, 99)), 0.0f, 0.0f});
			for (const Node &other : nodes)
				EXPECT_EQ(other.wasNotified, other.isWatching && other.object->IsDescendantOf(*node.object)) << step;
		}
		if (HasFailure())
			break;
	}
	// The nodes are destroyed before the peer, so its objects must let go of them first.
	for (Node &node : nodes)
		node.object->Unwatch(node);
}

TEST(SceneObject, AMoveReachesDescendantsThatWereSkippedWhileUnobserved)
{
	struct Counter final : ObjectWatcher
	{
		int moves = 0;
		void ObjectChanged(SceneObject &, ObjectChange change) override { moves += change == ObjectChange::Transform; }
	} counter;
	TestPeer peer;
	SceneObject &root = SceneObject::Make(*peer, "Root"), &other = SceneObject::Make(*peer, "Other");
	SceneObject &arm = SceneObject::Make(*peer, "Arm", &root), &hand = SceneObject::Make(*peer, "Hand", &arm);
	for (const float x : {1.0f, 2.0f})
	{
		root.SetPosition({-x, 0.0f, 0.0f});
		// The second move comes before anyone has read the hand, so it has to get through even if
		// the first already marked the hand as outdated.
		root.SetPosition({x, 0.0f, 0.0f});
		EXPECT_EQ(hand.Position().x, x);
	}
	root.SetPosition(Zero);
	const std::uint32_t version = hand.TransformVersion();
	root.SetPosition(One);
	EXPECT_NE(hand.TransformVersion(), version);

	root.SetPosition(Zero);
	hand.Watch(counter);
	root.SetPosition(One);
	root.SetPosition(Zero);
	EXPECT_EQ(counter.moves, 2);
	arm.SetParent(&other, false);
	// Discards notices from the reparenting, so the 1 below is the move of the new root alone.
	counter.moves = 0;
	other.SetPosition(One);
	EXPECT_EQ(counter.moves, 1);
	hand.Unwatch(counter);
}
