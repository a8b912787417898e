/*
 * Feeds small JSON files to a peer and checks what the content loader makes of them: assets and
 * templates linked by name, one template built on another, and the text of the problems found. The
 * classes tell ClassInfo which members JSON may set, and the fixture registers them before a test
 * makes its peer. Both fixture tests start from kitchen, which has to load without problems,
 * because the error test adds one faulty file to it and expects exactly one problem.
 */
#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

enum class Taste
{
	Sweet,
	Sour,
	// The gap after Sour (1) makes the value differ from the position, so reading "Salty" has to
	// yield 4, not 2.
	Salty = 4,
};

// Portion refers to Plate while Plate holds a Portion by value, so one of them has to be declared
// ahead.
class Plate;

struct Portion
{
	int amount = 1;
	Taste taste = Taste::Sweet;
	Ref<Plate> from;
	static void Describe(ClassInfo<Portion> &c);
};

class Meal : public Asset
{
public:
	static void Describe(ClassInfo<Meal> &c);
	std::string title;
	std::vector<Portion> portions;
	Meal *next = nullptr;
	Ref<Plate> plate;
};

class Plate : public Component
{
public:
	static void Describe(ClassInfo<Plate> &c)
	{
		c.Base<Component>();
		// JSON uses these member names as they stand, so renaming one breaks kitchen and the
		// expected messages.
		c.Fields<&Plate::meal, &Plate::size, &Plate::beside, &Plate::onEmpty, &Plate::portion>();
		// Serve takes an int, which an Event<> cannot supply; the error test binds it to onEmpty
		// to get that complaint.
		c.Methods<&Plate::Wash, &Plate::Serve>();
	}
	Meal *meal = nullptr;
	float size = 1.0f;
	std::vector<Ref<Plate>> beside;
	Event<> onEmpty;
	Portion portion;
	void Wash() {}
	void Serve(int) {}
};

void Portion::Describe(ClassInfo<Portion> &c)
{
	// A bare number in JSON stands for the amount: the 2 in Soup's portions gives amount 2 and
	// leaves taste at Sweet.
	c.MainField<&Portion::amount>();
	c.Fields<&Portion::taste, &Portion::from>();
}

void Meal::Describe(ClassInfo<Meal> &c)
{
	c.Base<Asset>();
	c.Fields<&Meal::title, &Meal::portions, &Meal::next, &Meal::plate>();
}

// Soup and Cake name each other, so linking has to cope with a cycle. Feast builds on Table, whose
// children build on Bowl, so a child's size can be set at three levels.
const TestPeer::Files kitchen = {
	{"meals/Soup.json", R"({"class": "Meal", "title": "Soup", "next": "Cake", "plate": "Bowl",
		"portions": [2, {"amount": 3, "taste": "Salty"}]})"},
	{"meals/Cake.json", R"({"class": "Meal", "next": "Soup"})"},
	{"Bowl.json", R"({"Plate": {"meal": "Soup", "size": 2}})"},
	{"Table.json", R"({
		"Plate": {"beside": ["Left", null, "Right"], "onEmpty": "Left.Wash", "portion": {"from": "Left"}},
		"Plate 2": {"size": 7},
		"children": {"Left": "Bowl", "Right": {"from": "Bowl", "Plate.size": 3, "position": [1, 0, 0]}}
	})"},
	{"Feast.json", R"({"from": "Table", "Left/Plate.size": 9, "Plate": {"beside": ["Right"], "portion": 2}, "scale": 2,
		"children": {"Right": {"tag": "Guest"}}})"},
};

class ContentTest : public testing::Test
{
protected:
	ContentTest() { RegisterClasses<Meal, Plate>(); }
};

TEST_F(ContentTest, LinksAssetsAndTemplates)
{
	TestPeer peer(kitchen);
	const auto *soup = peer->content.Find<Meal>("Soup");
	EXPECT_EQ(soup, peer->content.Find<Meal>("meals/Soup"));
	EXPECT_EQ(soup->next->next, soup);
	EXPECT_EQ(soup->portions[0].amount, 2);
	EXPECT_EQ(soup->portions[1].taste, Taste::Salty);
	EXPECT_EQ(soup->plate, peer->content.Template<Plate>("Bowl"));
	// Cake comes first although kitchen lists Soup before it, so the order is not that of the
	// files.
	EXPECT_EQ(peer->content.All<Meal>().front()->Name(), "Cake");
	// Bowl, Table and Feast: a template counts once, however many plates it holds.
	EXPECT_EQ(peer->content.TemplatesWith<Plate>().size(), 3u);

	const Plate &feast = peer.Make<Plate>("Feast");
	const SceneObject &table = feast.Self();
	// Left starts with Bowl's size 2 and Feast's path override makes it 9. Right gets its 3 from
	// Table's override.
	EXPECT_EQ(table.Child("Left")->Get<Plate>()->size, 9.0f);
	EXPECT_EQ(table.Child("Right")->Get<Plate>()->size, 3.0f);
	EXPECT_EQ(table.Child("Right")->Tag(), "Guest");
	// Table puts Right at x = 1, and Feast's scale of 2 doubles that.
	EXPECT_EQ(table.Child("Right")->Position(), Vector3(2, 0, 0));
	// A list in the derived template replaces the inherited one: Table's three entries give way to
	// Feast's one.
	ASSERT_EQ(feast.beside.size(), 1u);
	EXPECT_EQ(feast.beside[0], table.Child("Right")->Get<Plate>());
	EXPECT_EQ(feast.portion.amount, 2);
	EXPECT_EQ(feast.portion.from, table.Child("Left")->Get<Plate>()); // omitted fields are inherited
	EXPECT_EQ(table.GetAll<Plate>()[1]->size, 7.0f);
	EXPECT_TRUE(peer->content.Problems().empty());
}

TEST(EnumNames, CoverNegativeValuesAndFlags)
{
	enum class Mask
	{
		All = -1,
		Last = 126,
		Low = 1 << 7,
		High = 1 << 30,
	};
	for (const auto &[value, name] :
		 {std::pair(Mask::All, "All"), {Mask::Last, "Last"}, {Mask::Low, "Low"}, {Mask::High, "High"}})
	{
		// Starts as 0, which no enumerator has, so a parse that reports success without writing
		// the value fails the test.
		Mask parsed{};
		EXPECT_EQ(NameOf(value), name);
		EXPECT_TRUE(ParseEnum(name, parsed) && parsed == value) << name;
	}
	EXPECT_EQ(EnumNames<Mask>().Names().size(), 4u);
}

TEST_F(ContentTest, ReportsErrorsWithSuggestions)
{
	const struct
	{
		// The problem is just the beginning of the expected message, so a case can leave the rest
		// open, as the unclosed object does with "A.json:1: ".
		const char *file, *text, *problem;
	} cases[] = {
		{"A.json", R"({"Plaet": {}})", "A.json:1: Plaet: no component \"Plaet\"; did you mean \"Plate\"?"},
		{"A.json", "{\"Plate\":\n{\"sise\": 1}}",
		 "A.json:2: Plate.sise: Plate has no field \"sise\"; did you mean \"size\"?"},
		{"A.json", R"({"Plate": {"size": "big"}})", "A.json:1: Plate.size: expected a number, found a string"},
		{"A.json", R"({"Plate": {"meal": "Soop"}})", "A.json:1: Plate.meal: no Meal \"Soop\"; did you mean \"Soup\"?"},
		{"A.json", R"({"Plate": {"beside": ["Lfet"]}, "children": {"Left": "Bowl"}})",
		 "A.json:1: Plate.beside[0]: no object or template \"Lfet\"; did you mean \"Left\"?"},
		{"A.json", R"({"Plate": {"onEmpty": "Wsah"}})",
		 "A.json:1: Plate.onEmpty: no method \"Wsah\"; did you mean \"Wash\"?"},
		{"A.json", R"({"Plate": {"onEmpty": "Serve"}})",
		 "A.json:1: Plate.onEmpty: Serve needs an integer, which this event does not provide"},
		{"A.json", R"({"Plate": {"beside": ["Bowl:Plaet"]}})",
		 "A.json:1: Plate.beside[0]: no class \"Plaet\"; did you mean \"Plate\"?"},
		{"A.json", R"({"Plate": {"beside": [""]}})",
		 "A.json:1: Plate.beside[0]: empty reference: use null or \"this\""},
		{"A.json", R"({"Plate": {"class": "Meal"}})", "A.json:1: Plate.class: Plate has no field \"class\""},
		{"A.json", R"({"Plate": {}, "Plate 3": {}})", "A.json:1: Plate 3: this is Plate number 2 here"},
		{"more/Bowl.json", "{}", "more/Bowl.json: the template has the same id as Bowl: rename one of them"},
		{"scenes/A.json", R"({"Plate": {}})", "scenes/A.json: a scene has no components of its own, only children"},
		{"A.json", R"({"from": "Bwol"})", "A.json:1: from: no template \"Bwol\"; did you mean \"Bowl\"?"},
		{"A.json", R"({"children": {"B": {"from": "A"}}})",
		 "A.json:1: children.B.from: the template A contains itself"},
		{"A.json", R"({"from": "Bowl", "Plate.sise": 1})",
		 "A.json:1: Plate.sise: no field of Plate \"sise\"; did you mean \"size\"?"},
		{"A.json", R"({"scale": 2, "postion": [1, 2, 3]})",
		 "A.json:1: postion: no setting \"postion\"; did you mean \"position\"?"},
		{"A.json", R"({"title": "Soup", "plate": "Bowl"})", "A.json:1: no \"class\""},
		{"A.json", R"({"Class": "Meal", "plate": "Bowl"})", "A.json:1: no \"class\""},
		{"A.json", R"([{"class": "Meal"}])", "A.json:1: no \"class\""},
		{"A.json", R"({"class": "Meel"})", "A.json:1: class: no asset class \"Meel\"; did you mean \"Meal\"?"},
		{"A.json", R"({"class": "Meal", "portions": [{"taste": "Sower"}]})",
		 "A.json:1: portions[0].taste: no Taste \"Sower\"; did you mean \"Sour\"?"},
		{"A.json", "{\"Plate\": {}", "A.json:1: "},
		{"A.json", "{\"Plate\": {},\n\"Plate\": {}}", "A.json:2: \"Plate\" is a duplicate key"},
	};
	for (const auto &c : cases)
	{
		// A fresh copy for each case keeps one faulty file from affecting the next.
		TestPeer::Files files = kitchen;
		files.emplace_back(c.file, c.text);
		TestPeer peer(files);
		peer->content.LoadAll();
		// This has to be an ASSERT, since the next line reads element 0.
		ASSERT_EQ(peer->content.Problems().size(), 1u) << c.text;
		EXPECT_EQ(peer->content.Problems()[0].ToString().substr(0, std::string(c.problem).size()), c.problem);
	}
}

}
