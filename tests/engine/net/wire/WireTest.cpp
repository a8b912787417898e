/*
 * Pins down the wire format byte by byte and checks that the reader copes with truncated or
 * malformed input. ExpectPacked and ExpectEncoding write a value, compare the bytes, read them
 * back and then read shortened copies, which have to set the failure flag instead of running past
 * the end. Since the expected bytes are spelled out, a change of format fails here even if writer
 * and reader still agree.
 */
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

#include <limits>
#include <map>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace Talvaro
{
namespace
{

using Bytes = std::vector<std::uint8_t>;

struct Comb
{
	std::int16_t weight = 0;
	std::string sort;
	bool operator==(const Comb &) const = default;
};

// One function serves both writer and reader, so the order of these calls is the wire order.
template <class Stream> void Serialize(Stream &stream, Comb &comb)
{
	stream.Packed(comb.weight);
	stream.Value(comb.sort);
}

template <class T> void ExpectPacked(T value, const Bytes &bytes)
{
	SCOPED_TRACE(std::to_string(value));
	NetWriter writer;
	writer.Packed(value);
	EXPECT_EQ(writer.Bytes(), bytes);
	NetReader reader(bytes);
	EXPECT_EQ(reader.ReadPacked<T>(), value);
	EXPECT_TRUE(reader.IsAtEnd() && !reader.HasFailed());

	NetReader shorter(std::span(bytes).first(bytes.size() - 1));
	EXPECT_EQ(shorter.ReadPacked<T>(), T{0});
	EXPECT_TRUE(shorter.HasFailed());
}

TEST(Wire, EncodesVarints)
{
	// Up to 240 the value is its own byte. Up to 2287, 240 is subtracted and the rest split: 2287
	// - 240 = 2047 = 7 * 256 + 255, giving 241 + 7 = 248 and 255. Up to 67823, 249 precedes value
	// - 2288 with the high byte first. Beyond that, the first byte minus 247 is the number of
	// bytes that follow, low byte first.
	const struct
	{
		std::uint64_t value;
		Bytes bytes;
	} cases[] = {
		{0, {0}},
		{240, {240}},
		{241, {241, 1}},
		{2287, {248, 255}},
		{2288, {249, 0, 0}},
		{67823, {249, 255, 255}},
		{67824, {250, 0xF0, 0x08, 0x01}},
		{(1ull << 24) - 1, {250, 255, 255, 255}},
		{1ull << 24, {251, 0, 0, 0, 1}},
		{1ull << 32, {252, 0, 0, 0, 0, 1}},
		{1ull << 40, {253, 0, 0, 0, 0, 0, 1}},
		{1ull << 48, {254, 0, 0, 0, 0, 0, 0, 1}},
		{~0ull, {255, 255, 255, 255, 255, 255, 255, 255, 255}},
	};
	for (const auto &c : cases)
		ExpectPacked(c.value, c.bytes);

	// Signed values are zigzagged first, which keeps small negatives short: 0, -1, 1 become 0, 1,
	// 2. So 121 becomes 242, which is 241 and 242 - 240 = 2.
	ExpectPacked<std::int32_t>(0, {0x00});
	ExpectPacked<std::int32_t>(-1, {0x01});
	ExpectPacked<std::int32_t>(1, {0x02});
	ExpectPacked<std::int32_t>(120, {0xF0});
	ExpectPacked<std::int32_t>(121, {0xF1, 0x02});
	ExpectPacked<std::int32_t>(1000, {0xF7, 0xE0});
	ExpectPacked<std::int32_t>(std::numeric_limits<std::int32_t>::min(), {251, 255, 255, 255, 255});
	ExpectPacked<std::int16_t>(-32768, {249, 0xF7, 0x0F});
}

template <class T> void ExpectEncoding(const char *what, const T &value, const Bytes &bytes)
{
	SCOPED_TRACE(what);
	NetWriter writer;
	writer.Value(value);
	EXPECT_EQ(writer.Bytes(), bytes);
	NetReader reader(bytes);
	EXPECT_TRUE(reader.Read<T>() == value);
	EXPECT_TRUE(reader.IsAtEnd() && !reader.HasFailed());
	for (std::size_t size = 0; size < bytes.size(); ++size)
	{
		NetReader shorter(std::span(bytes).first(size));
		shorter.Read<T>();
		EXPECT_TRUE(shorter.HasFailed()) << size << " of " << bytes.size();
	}
}

TEST(Wire, EncodesValuesByType)
{
	// Plain numbers have a fixed width, low byte first, and strings and containers start with a
	// 32-bit count, which for strings counts bytes: "Wä" has 3. Integers in a list are packed,
	// unlike a lone one. Directions hold hundredths, cut off towards zero: -0.707 becomes -70, or
	// 0xBA.
	ExpectEncoding("bool", true, {1});
	ExpectEncoding("short", std::int16_t{-2}, {0xFE, 0xFF});
	ExpectEncoding("int", std::int32_t{0x01020304}, {4, 3, 2, 1});
	ExpectEncoding("float", 1.5f, {0, 0, 0xC0, 0x3F});
	ExpectEncoding("string", std::string("Wä"), {3, 0, 0, 0, 'W', 0xC3, 0xA4});
	ExpectEncoding("empty string", std::string(), {0, 0, 0, 0});
	ExpectEncoding("object id", ObjectId(1000), {243, 248});
	ExpectEncoding("direction", PackedDirection2D(Vector2(0.707f, -0.707f)), {70, 0xBA});
	ExpectEncoding("list of ints", std::vector<std::int32_t>{1, 1000}, {2, 0, 0, 0, 2, 0xF7, 0xE0});
	ExpectEncoding("map", std::map<std::string, std::uint8_t>{{"a", 7}}, {1, 0, 0, 0, 1, 0, 0, 0, 'a', 7});
	ExpectEncoding("record", Comb{3, "lime"}, {6, 4, 0, 0, 0, 'l', 'i', 'm', 'e'});
	ExpectEncoding("records", std::vector<Comb>{{0, ""}, {1, ""}}, {2, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0});
}

TEST(Wire, ToleratesMalformedInput)
{
	const struct
	{
		const char *what;
		Bytes bytes;
		bool fails;
	} texts[] = {
		{"negative count: an empty string", {0xFF, 0xFF, 0xFF, 0xFF}, false},
		{"a count of two billion", {0xFF, 0xFF, 0xFF, 0x7F, 'a'}, true},
		{"nothing", {}, true},
	};
	for (const auto &c : texts)
	{
		SCOPED_TRACE(c.what);
		NetReader reader(c.bytes);
		EXPECT_EQ(reader.Read<std::string>(), "");
		EXPECT_EQ(reader.HasFailed(), c.fails);
		NetReader list(c.bytes);
		EXPECT_TRUE(list.Read<std::vector<Comb>>().empty());
		EXPECT_EQ(list.HasFailed(), c.fails);
	}

	// The failure flag is sticky.
	const Bytes three{1, 2, 3};
	NetReader reader(three);
	// Three bytes are too few for an int, and after that even a single byte, which would fit,
	// reads as 0.
	EXPECT_EQ(reader.Read<std::int32_t>(), 0);
	EXPECT_EQ(reader.Read<std::uint8_t>(), 0);
	EXPECT_TRUE(reader.HasFailed());

	NetWriter writer;
	writer.Value(Vector3(1.0f, std::numeric_limits<float>::infinity(), 2.0f));
	NetReader lenient(writer.Bytes());
	EXPECT_EQ(lenient.Read<Vector3>().x, 1.0f);
	NetReader strict(writer.Bytes());
	strict.RejectNonFinite();
	EXPECT_EQ(strict.Read<Vector3>(), Zero);
	EXPECT_TRUE(strict.HasFailed());
	// Components are limited to what a signed byte of hundredths can hold, 1.27 and -1.28, and NaN
	// becomes 0.
	EXPECT_TRUE(PackedDirection(Vector3(9.0f, -9.0f, std::numeric_limits<float>::quiet_NaN())) ==
				PackedDirection(Vector3(1.27f, -1.28f, 0.0f)));
}

TEST(Wire, OwningCopyOutlivesTheMessage)
{
	auto bytes = std::make_unique<Bytes>(Bytes{1, 2, 3});
	NetReader reader(*bytes);
	reader.Read<std::uint8_t>();
	// The copy starts at the current position, after the first byte, so it reads 2 and 3 as
	// 0x0302.
	NetReader later = reader.OwningCopy();
	bytes.reset();
	EXPECT_EQ(later.Read<std::int16_t>(), 0x0302);
}

}
}
