/*
 * Checks the binary save format from both sides: SaveWriter must produce exact bytes, and
 * SaveReader must accept several layouts of the same data and name the cause when it refuses one.
 * Two small types, Hive and Comb, get surrogates that list their members for both directions.
 * Bytes assembles files by hand, File supplies the common beginning, and Problem reads the result
 * into a Hive and returns the failure text, empty on success. The last test feeds cut, randomly
 * damaged and extremely nested files to show that reading ends with a report and not with a crash.
 */
#include "session/saves/SaveStream.h"

#include <gtest/gtest.h>

namespace Talvaro
{

namespace
{

struct Comb
{
	std::int16_t honey = 0;
	bool operator==(const Comb &) const = default;
};
struct Hive
{
	std::string name, keeper;
	std::int32_t combCount = 0;
	std::shared_ptr<Comb> first = std::make_shared<Comb>();
	std::vector<std::shared_ptr<Comb>> combs;
	std::vector<std::int32_t> days;
};

}

template <> struct SerializationSurrogate<Comb>
{
	static constexpr std::string_view Name = "Comb";
	static constexpr SaveKind Kind = SaveKind::Object;
	// Info is the member list of either the writer or the reader, so one function defines both
	// directions.
	template <class Info> static void Members(Info &info, Comb &comb) { info.Value("honey", comb.honey); }
};
template <> struct SerializationSurrogate<Hive>
{
	static constexpr std::string_view Name = "Hive";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, Hive &hive)
	{
		// Value makes a member mandatory, and its absence is an error. TryValue leaves the default
		// when the file lacks it.
		info.Value("name", hive.name);
		info.TryValue("keeper", hive.keeper);
		info.TryValue("combCount", hive.combCount);
		info.TryValue("first", hive.first);
		// Written as combs_Count followed by combs_[0], combs_[1] and so on. The reader also
		// accepts a single member named combs that holds a whole array.
		info.List("combs", hive.combs);
		// An empty list is left out of the file. While reading, the list is still empty at this
		// point, so IsReading has to let it through.
		if (Info::IsReading || !hive.days.empty())
			info.List("days", hive.days);
	}
};

namespace
{

// Builds a file by hand: length-prefixed strings, 4-byte integers, and everything else as single bytes.
struct Bytes
{
	std::string text;
	// The argument's type selects the encoding: a plain int such as 5 becomes one byte, while n(5)
	// becomes four.
	Bytes &operator<<(int byte)
	{
		text += static_cast<char>(byte);
		return *this;
	}
	// The length takes a single byte, which suffices for the short texts used here.
	Bytes &operator<<(const char *value)
	{
		text += static_cast<char>(std::strlen(value));
		text += value;
		return *this;
	}
	Bytes &operator<<(std::int64_t number)
	{
		// Appends the first four bytes in memory, which are the low half on a little-endian
		// machine.
		text.append(reinterpret_cast<const char *>(&number), 4);
		return *this;
	}
	Bytes &operator<<(const Bytes &other)
	{
		text += other.text;
		return *this;
	}
};
// Widens a number so that the four-byte overload is chosen.
constexpr std::int64_t n(int value)
{
	return value;
}

// The first number is the id of the main object. File(7) therefore describes a file whose main
// object is absent unless an object 7 follows.
Bytes File(std::int64_t root = 1)
{
	return Bytes() << 0 << root << n(-1) << n(1) << n(0);
}

std::string Problem(const Bytes &file, Hive &hive)
{
	SaveReader reader(file.text);
	reader.ReadRoot(hive);
	return reader.Failure();
}

}

TEST(SaveWriter, MatchesExpectedBytes)
{
	Hive hive;
	hive.name = hive.keeper = "Bo";
	hive.combCount = 2;
	hive.first->honey = 258;
	// The first comb is shared with hive.first, so it must be written once and referenced twice,
	// as object 4. The second comb becomes object 5.
	hive.combs = {hive.first, std::make_shared<Comb>()};

	// There are 7 members because the empty days are omitted. Honey 258 appears as the bytes 2 and
	// 1, since 2 + 1 * 256 = 258.
	const Bytes expected = File() << 12 << n(2)
								  << "Talvaro"
								  // Names, types, type info, library, values.
								  << 5 << n(1) << "Hive" << n(7) //
								  << "name"
								  << "keeper"
								  << "combCount"
								  << "first"
								  << "combs_Count"
								  << "combs_[0]"
								  << "combs_[1]" << 1 << 1 << 0 << 4 << 0 << 4 << 4 //
								  << 8 << "Comb" << n(2) << 8 << "Comb" << n(2) << "Comb" << n(2) << n(2) << 6 << n(3)
								  << "Bo" << 9 << n(3) << n(2) // the second string references the first
								  << 9 << n(4) << n(2) << 9 << n(4) << 9
								  << n(5)
								  // The referenced objects. The second reuses the class of the first.
								  << 5 << n(4) << "Comb" << n(1) << "honey" << 0 << 7 << n(2) << 2 << 1 << 1 << n(5)
								  << n(4) << 0 << 0 << 11;
	SaveWriter writer;
	EXPECT_EQ(writer.Serialize(hive), expected.text);
	EXPECT_EQ(writer.Serialize(hive), expected.text) << "nothing of the last file stays in a writer";
}

TEST(SaveReader, ReadsEveryKindOfRecord)
{
	// These fragments are the openings of a Hive with a whole list, and a Comb with id 20 and
	// honey 1, shared by the cases below.
	const Bytes list = Bytes() << 5 << n(1) << "Hive" << n(2) << "name"
							   << "combs" << 1;
	const Bytes comb = Bytes() << 5 << n(20) << "Comb" << n(1) << "honey" << 0 << 7 << n(2) << 1 << 0;
	const Bytes days = Bytes() << 5 << n(1) << "Hive" << n(2) << "name"
							   << "days" << 1;
	// Empty places count as default combs: in the second case 1 comb, 2 + 1 + 1 empty places and 1
	// comb fill the 6 places and give 1, 0, 0, 0, 0, 1. The standard list has 4 places but a _size
	// of 2, so just 7 and 8 are taken. In the general array, the second comb reuses the class of
	// object 20 and has honey 3.
	const struct
	{
		const char *what;
		Bytes file;
		std::vector<int> honey, days;
	} cases[] = {
		{"members in another order, unknown ones of every type",
		 File() << 12 << n(2) << "Bees, Version=1" << 5 << n(1) << "Hive" << n(16) << "combs_[0]"
				<< "a"
				<< "b"
				<< "c"
				<< "d"
				<< "e"
				<< "f"
				<< "g"
				<< "h"
				<< "i"
				<< "j"
				<< "k"
				<< "l"
				<< "m"
				<< "combs_Count"
				<< "name"                                                                       //
				<< 2 << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 0 << 2 << 2 << 7 << 0 << 1 //
				<< 1 << 3 << 5 << 6 << 9 << 10 << 12 << 13 << 14 << 16 << 11 << 8 << n(2)       //
				<< 9 << n(20) << 1 << 0xed << 0x95 << 0x9c << "1.5" << n(0) << n(0) << n(0) << n(0) << 7 << n(0) << n(0)
				<< n(0) << n(0) << 1 << 2 << n(0) << n(0) << 8 << 18 << "typed" << 10 << 9 << n(30) << n(1) << 6 << n(3)
				<< "Bo" << comb << 15 << n(30) << n(1) << 11 << n(0) << 11,
		 {1},
		 {}},
		{"a whole array, with runs of nothing",
		 File() << list << 5 << n(2) << 6 << n(3) << "Bo" << 9 << n(4) //
				<< 16 << n(4) << n(6) << 9 << n(20) << 13 << 2 << 10 << 14 << n(1) << 9 << n(20) << comb << 11,
		 {1, 0, 0, 0, 0, 1},
		 {}},
		{"a standard list that has free places",
		 File() << days << 3 << "List" << n(2) << 6 << n(3) << "Bo" << 9 << n(4) //
				<< 4 << n(4) << "List" << n(3) << "_items"
				<< "_size"
				<< "_version" << 7 << 0 << 0 << 8 << 8 << 8 //
				<< 9 << n(5) << n(2) << n(9) << 15 << n(5) << n(4) << 8 << n(7) << n(8) << n(0) << n(0) << 11,
		 {},
		 {7, 8}},
		{"a general array of a class, counted from 5, whose objects and libraries stand in it",
		 File() << list << 4 << "Comb[]" << n(2) << n(2) << 6 << n(3) << "Bo" << 9 << n(4) //
				<< 7 << n(4) << 3 << n(1) << n(2) << n(5) << 4 << "Comb" << n(9) << 12 << n(9) << "More" << comb << 1
				<< n(21) << n(20) << 3 << 0 << 11,
		 {1, 3},
		 {}},
		{"texts in an array are no combs, so there are none",
		 File() << list << 6 << n(2) << 6 << n(3) << "Bo" << 17 << n(4) << n(1) << 6 << n(5) << "x" << 11,
		 {},
		 {}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		Hive hive;
		EXPECT_EQ(Problem(c.file, hive), "");
		EXPECT_EQ(hive.name, "Bo");
		std::vector<int> honey;
		for (const auto &found : hive.combs)
			honey.push_back(found->honey);
		EXPECT_EQ(honey, c.honey);
		EXPECT_EQ(std::vector<int>(hive.days.begin(), hive.days.end()), c.days);
	}
}

TEST(SaveReader, ReportsTheCauseOfFailure)
{
	const Bytes hive = Bytes() << 5 << n(1) << "Hive" << n(1);
	const Bytes name = Bytes() << hive << "name" << 1 << n(2);
	// Each file is built around one defect, so the exact text shows which check caught it. "Ends
	// too early" lacks merely the closing 11. The sizes test arithmetic too: 70,000 * 70,000 *
	// 70,000 is 343,000,000,000,000, beyond 32 bits, and must be reported as -1, not as a wrapped
	// product that looks plausible.
	const struct
	{
		const char *problem;
		Bytes file;
	} cases[] = {
		{"it is no save file", Bytes()},
		{"it is no save file", Bytes() << "PK"},
		{"it ends too early", File() << name << 6 << n(3) << "Bo"},
		{"it has no main object", File(7) << name << 6 << n(3) << "Bo" << 11},
		{"Hive.name is missing", File() << hive << "title" << 1 << n(2) << 6 << n(3) << "Bo" << 11},
		{"Hive.name is of another type", File() << hive << "name" << 0 << 8 << n(2) << n(5) << 11},
		{"Hive.name is of another type", File() << name << 9 << n(1) << 11}, // references itself
		{"Hive.combs_[1] is missing", File() << 5 << n(1) << "Hive" << n(3) << "name"
											 << "combs_Count"
											 << "combs_[0]" << 1 << 0 << 2 << 8 << n(2) << 6 << n(3) << "Bo" << n(2)
											 << 10 << 11},
		{"a Comb stands where a Hive belongs",
		 File() << 5 << n(1) << "Comb" << n(1) << "honey" << 0 << 7 << n(2) << 1 << 0 << 11},
		{"it has a class without types", File() << 3 << n(1) << "Hive" << n(0) << n(2) << 11},
		{"an object's class is missing", File() << 1 << n(1) << n(9) << 11},
		{"it has two objects 1", File() << hive << "a" << 2 << n(2) << 10 << 6 << n(1) << "x" << 11},
		{"it claims 2000000000 elements at once", File() << 15 << n(1) << n(2'000'000'000) << 2 << 0 << 11},
		{"it claims -1 elements at once",
		 File() << 7 << n(1) << 2 << n(3) << n(70'000) << n(70'000) << n(70'000) << 0 << 2},
		{"an array has more elements than places", File() << 16 << n(1) << n(3) << 14 << n(2'000'000'000) << 11},
		{"it has a part of the unknown kind 99", File() << 99},
	};
	for (const auto &c : cases)
	{
		Hive read;
		EXPECT_EQ(Problem(c.file, read), c.problem);
	}
}

TEST(SaveReader, ToleratesMalformedInput)
{
	Hive hive;
	hive.name = "Bo";
	for (int i = 0; i < 20; ++i)
		hive.combs.push_back(std::make_shared<Comb>());
	const std::string good = SaveWriter::Write(hive);
	// Every shorter beginning must fail, even the one that lacks just the last byte.
	for (std::size_t size = 0; size < good.size(); ++size)
	{
		Hive read;
		EXPECT_NE(Problem({good.substr(0, size)}, read), "") << size;
	}
	// The generator is seeded with 1 and wraps at 32 bits, so each run damages the same places and
	// a crash can be repeated.
	for (std::uint32_t i = 0, dice = 1; i < 20'000; ++i)
	{
		std::string damaged = good;
		// The right side of the assignment is evaluated first: the new byte comes from the
		// previous number, and the position from the next one.
		for (int changes = 0; changes < 3; ++changes)
			damaged[(dice = dice * 1664525 + 1013904223) / 4096 % damaged.size()] = static_cast<char>(dice >> 24);
		Hive read;
		// The result is ignored, since a changed byte can still leave a readable file. Returning
		// at all is what counts.
		Problem({damaged}, read);
	}

	// A million nested objects.
	Bytes deep = File() << 5 << n(1) << "Hive" << n(1) << "name" << 2 << n(2);
	// Each object reuses the class of object 1 and holds the next one as its name. A reader that
	// recursed without a limit would exhaust the stack.
	for (int i = 2; i < 1'000'000; ++i)
		deep << 1 << n(i) << n(1);
	Hive read;
	EXPECT_EQ(Problem(deep, read), "its objects stand too deep inside each other");
}

}
