/*
 * Checks the helpers for text, JSON, rotations, random numbers and the log, each test on its own
 * and without a peer. They rely on tables of inputs with exact results, or on a small tolerance
 * where rotations round.
 */
#include <gtest/gtest.h>

#include "engine/core/content/Json.h"
#include "engine/core/math/Maths.h"
#include "engine/core/math/Random.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"

using namespace Talvaro;

namespace
{

TEST(Text, FormatsNumbers)
{
	// Halves round away from zero, -2.5 to -3. Rounding comes before grouping, so 999.95 gains a
	// comma as 1,000.0, and -0.04 loses its sign once it rounds to zero.
	const struct
	{
		double value;
		int decimals;
		const char *text;
	} cases[] = {{0, 0, "0"},
				 {2.5, 0, "3"},
				 {-2.5, 0, "-3"},
				 {12480.449, 1, "12,480.4"},
				 {999.95, 1, "1,000.0"},
				 {1.005, 2, "1.01"},
				 {-0.04, 1, "0.0"},
				 {1e6, 0, "1,000,000"},
				 {0.1, 2, "0.10"}};
	for (const auto &c : cases)
		EXPECT_EQ(FormatNumber(c.value, c.decimals), c.text);
	EXPECT_EQ(NumberToString(0.1f), "0.1");
	EXPECT_EQ(NumberToString(12480.0f), "12480");
	// Inserted text is not scanned again, so the "{1}" from the first argument stays. So do "{2}",
	// which has no argument, and the unclosed brace.
	EXPECT_EQ(FormatText("{0} of {1}, {2} {x {0}", "{1}", "b"), "{1} of b, {2} {x {1}");
	EXPECT_EQ(FromCodePoints(ToCodePoints("가\xFFz\xE0\x80")), "가\uFFFDz\uFFFD\uFFFD");
	EXPECT_EQ(FromUtf16(ToUtf16("a가😀")), "a가😀");
}

TEST(Text, ReadsJsonWithLines)
{
	const auto json = Json::Parse("{\n\"a\": [1,\n 2.5, \"x\"],\n\"b\": {\"c\": null}\n}");
	ASSERT_TRUE(json);
	EXPECT_EQ(json->Find("a")->Items()[1].Line(), 3);
	EXPECT_EQ(json->Find("b")->Line(), 4);
	EXPECT_EQ(json->PathOf(*json->Find("b")->Find("c")), "b.c");
	EXPECT_EQ(Json::Parse(json->ToString())->ToString(), R"({"a":[1,2.5,"x"],"b":{"c":null}})");
	EXPECT_EQ(Json::Array({2.0, std::nan("")}).ToString(), "[2.0,null]");

	EXPECT_EQ(Json::Parse(Json("a\xFF").ToString())->AsString(), "a\uFFFD"); // invalid UTF-8 would not parse again

	// The hundred million brackets have to be refused by depth, before nesting can exhaust the
	// stack.
	const struct
	{
		std::string text, reason;
	} broken[] = {
		{"{\"a\": 1,\n\"a\": 2}", "line 2: \"a\" is a duplicate key"},
		{std::string(100000000, '['), "line 1: more than 64 levels"},
		{"{\"a\": ", "line 1: "},
		{"", "line 1: "},
		{"{} x", "line 1: "},
	};
	for (const auto &c : broken)
	{
		const auto read = Json::Parse(c.text);
		ASSERT_FALSE(read);
		EXPECT_EQ(read.Reason().substr(0, c.reason.size()), c.reason);
	}
}

TEST(Maths, FollowsTheRotationConventions)
{
	const Vector3 cases[] = {{0, 0, 0}, {30, 40, 50}, {330, 200, 10}, {90, 45, 0}, {270, 10, 0}};
	for (const Vector3 &angles : cases)
		EXPECT_NEAR(Distance(ToEuler(FromEuler(angles)), angles), 0.0f, 0.02f) << angles.x;
	EXPECT_NEAR((FromEuler({45, 0, 0}) * Forward).y, -0.7071f, 1e-4f); // positive pitch looks down
	EXPECT_NEAR(Distance(FromEuler({0, 90, 0}) * Forward, Right), 0.0f, 1e-5f);
	EXPECT_NEAR(Distance(LookRotation({1, 2, 3}) * Forward, Normalized({1, 2, 3})), 0.0f, 1e-5f);
	EXPECT_NEAR(Distance(LookRotation(Up) * Forward, Up), 0.0f, 1e-5f);
	// Blending takes the short way from 330 over 345 to 360, not back through 165.
	EXPECT_NEAR(Angle(Lerp(FromEuler({330, 0, 0}), IdentityRotation, 0.5f), FromEuler({345, 0, 0})), 0.0f, 0.1f);
	EXPECT_EQ(RoundHalfEven(2.5f), 2.0f);
	EXPECT_EQ(DeltaAngle(350, 10), 20.0f);
}

TEST(Random, RespectsRangeBounds)
{
	Random random(3);
	// Each queued value serves one call: 1.0 gives the upper bound 4 for floats but 2 for the
	// integers 0 to 3, whose upper bound is excluded.
	random.QueueValues({0.0f, 1.0f, 1.0f, 0.5f});
	EXPECT_EQ(random.Range(2.0f, 4.0f), 2.0f);
	EXPECT_EQ(random.Range(2.0f, 4.0f), 4.0f);
	EXPECT_EQ(random.Range(0, 3), 2);
	EXPECT_EQ(random.Range(0, 3), 1);
	EXPECT_EQ(random.Range(5, 5), 5);
	EXPECT_EQ(random.Range(0, 0), 0);
	EXPECT_EQ(random.Range(5, 2), 5);
}

TEST(Log, AFloodOfOneProblemHidesNoOther)
{
	int flood = 0, others = 0;
	const LogListener listener([&](LogLevel, const std::string &line)
							   { ++(line.starts_with("Flood") ? flood : others); });
	for (int i = 0; i < 5000; ++i)
		LogError("Flood: {}", i);
	LogError("Another problem");
	LogInfo("Flood over");
	// Of the 5000 errors 100 get through, though their texts differ; the 1 is the "Flood over"
	// line.
	EXPECT_EQ(flood, 100 + 1);
	EXPECT_EQ(others, 1);
}

}
