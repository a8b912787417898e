/*
 * Tests general helpers for hash ids, random ids, MD5 and bonus strings, shuffling and scene
 * hierarchies. The text helpers are called on their own, whereas shuffling and the hierarchy
 * helpers run beside a TestPeer, which supplies the random numbers and the scene objects.
 */
#include "core/util/GenericUtils.h"

#include <set>

#include <gtest/gtest.h>

#include "tests/support/TestPeer.h"

using namespace Talvaro;

TEST(GenericUtils, HashIdsMatchSavedDataIds)
{
	using namespace std::literals;
	// Saved data refers to entries by these numbers, so a change of the algorithm must not alter
	// them. The text ends at the first null character, which is why "abc\0def" hashes like "abc".
	const struct
	{
		std::string_view id;
		int dataId;
	} cases[] = {
		{"", 371857150},       {"abc", 1099313834},     {"Abc", 1099314826}, {"abc\0def"sv, 1099313834},
		{"\uAC00", 371989406}, {"a\uAC00", -428119331}, {"Age", 1858829707},
	};
	for (const auto &c : cases)
		EXPECT_EQ(GenericUtils::GenerateHashId(c.id), c.dataId) << c.id;
	// A code point outside the BMP is hashed as its surrogate pair.
	EXPECT_NE(GenericUtils::GenerateHashId("\U0001F41D"), GenericUtils::GenerateHashId("\uF41D"));
}

TEST(GenericUtils, UniqueIdsUseTheWholeAlphabet)
{
	std::set<char> seen;
	// The ids add up to 4000 characters, so it is extremely unlikely that one of the alphabet is
	// missing just by chance.
	for (int i = 0; i < 500; ++i)
	{
		const std::string id = GenericUtils::GetUniqueId();
		ASSERT_EQ(id.size(), 8u);
		seen.insert(id.begin(), id.end());
	}
	EXPECT_EQ(seen, std::set<char>(GenericUtils::UniqueIdAlphabet.begin(), GenericUtils::UniqueIdAlphabet.end()));
	EXPECT_EQ(GenericUtils::GetUniqueId(0), "");
	EXPECT_EQ(GenericUtils::GetUniqueId(40).size(), 40u);
}

TEST(GenericUtils, Md5AndBonusStrings)
{
	EXPECT_EQ(GenericUtils::GetMD5(""), "d41d8cd98f00b204e9800998ecf8427e");
	EXPECT_EQ(GenericUtils::GetMD5("abc"), "900150983cd24fb0d6963f7d28e17f72");
	EXPECT_EQ(GenericUtils::ToBonusString(0), "+0");
	EXPECT_EQ(GenericUtils::ToBonusString(-5), "-5");
	EXPECT_EQ(GenericUtils::ToBonusString(1234), "+1,234");
	EXPECT_EQ(GenericUtils::ToBonusString(1.5, 2), "+1.50");
}

TEST(GenericUtils, ShuffleUsesThePeersRandomGenerator)
{
	TestPeer peer;
	// The first value, 0.99, picks the last of the three elements for the first place, which gives
	// 3, 2, 1. The second, 0, picks the nearest of the remaining two, so nothing moves. Drawing in
	// another order would give another result.
	peer.App().random.QueueValues({0.99f, 0.0f});
	std::vector<int> list{1, 2, 3};
	GenericUtils::Shuffle(list);
	EXPECT_EQ(list, (std::vector<int>{3, 2, 1}));
	std::vector<int> single{7};
	GenericUtils::Shuffle(single);
	EXPECT_EQ(single, std::vector<int>{7});
}

TEST(GenericUtils, HierarchyHelpersVisitDescendants)
{
	TestPeer peer({{"Tree.json", R"({"children": {"A": {"children": {"C": {}}}, "B": {"active": false}}})"}});
	SceneObject &tree = peer.Make("Tree");
	// With false, inactive objects are left out: C is reached through A, but B keeps layer 0.
	GenericUtils::SetLayerRecursively(&tree, 9, false);
	EXPECT_EQ(tree.FindDescendant("C")->Layer(), 9);
	EXPECT_EQ(tree.FindDescendant("B")->Layer(), 0);
	GenericUtils::SetChildrenActive(&tree, true);
	EXPECT_TRUE(tree.FindDescendant("B")->IsActive());
	GenericUtils::RemoveChildren(&tree);
	peer.Frame();
	EXPECT_TRUE(tree.Children().empty());
	GenericUtils::RemoveChildren(nullptr);
}
