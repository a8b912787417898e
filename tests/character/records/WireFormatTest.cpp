/*
 * Pins down the exact bytes that character, chat and group records put on the wire, and how
 * reading treats damaged input. AllCases pairs records with hand-written bytes; Make stores the
 * real output beside them, with a function that reads a buffer into a fresh record and writes it
 * back. The tests compare bytes and round trips, feed in cut or altered input, and cover omitted
 * fields and overlong lists. The game must exist before the cases are built, because an item holds
 * only the id of its kind, and its layout depends on that kind.
 */
#include <functional>
#include <random>
#include <sstream>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/inventory/DealingCharacterItems.h"
#include "character/inventory/StorageCharacterItem.h"
#include "character/records/PassengingVehicle.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/social/ChatMessage.h"
#include "character/social/GuildData.h"
#include "character/social/PartyData.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

using Bytes = std::vector<std::uint8_t>;

// Parses "F1 02 'ab' 00": hexadecimal bytes and quoted literal strings.
Bytes FromHex(const std::string &text)
{
	// Parts are split at white space, so a quoted string cannot contain a space, and joined pieces
	// need one between them. A quoted string adds only its characters; its length must be written
	// out in front, as in 02 00 00 00 'ab'.
	Bytes bytes;
	std::istringstream parts(text);
	for (std::string part; parts >> part;)
		if (part.front() == '\'')
			bytes.insert(bytes.end(), part.begin() + 1, part.end() - 1);
		else
			bytes.push_back(static_cast<std::uint8_t>(std::stoi(part, nullptr, 16)));
	return bytes;
}

template <class T> Bytes BytesOf(T &record)
{
	NetWriter writer;
	record.Serialize(writer);
	return writer.Take();
}

// A record, its expected bytes, and a function that deserializes bytes and serializes the result again.
struct Case
{
	const char *what;
	std::string hex;
	Bytes written;
	std::function<Bytes(NetReader &)> readAndWrite;
};

// Takes a copy of the record and serializes it at once, so the caller may change its own object
// for the next case, as the pet and summon cases do.
template <class T> Case Make(const char *what, std::string hex, T record)
{
	return {what, std::move(hex), BytesOf(record),
			[](NetReader &reader)
			{
				T read;
				// The bytes of a fresh record act as a snapshot. If reading fails midway, the
				// record must still produce them, so Deserialize has to apply its fields together
				// or not at all.
				const Bytes before = BytesOf(read);
				read.Deserialize(reader);
				const Bytes after = BytesOf(read);
				if (reader.HasFailed())
					EXPECT_EQ(after, before) << "half applied";
				return after;
			}};
}

template <class T, class F> T With(F &&fill)
{
	T record;
	fill(record);
	return record;
}

std::vector<Case> AllCases()
{
	const std::string sword = "FB FA 0A AB 7F", whistle = "FB F7 7F FB CB", ruby = "FB C4 8A B6 F4";
	const auto item = [](const char *name, auto &&fill)
	{
		CharacterItem made;
		made.id = "ab";
		made.dataId = name ? IdOf(name) : 0;
		made.level = 1;
		made.amount = 1;
		fill(made);
		return made;
	};

	std::vector<Case> cases;
	// Packed signed numbers are zigzag-coded first: 121 becomes 242 and -1 becomes 1. Results up
	// to 240 take one byte. Above that, a second byte is needed: 242 is 240 + 2 and gives F1 02.
	cases.push_back(Make("attribute", "F1 02 01",
						 With<CharacterAttribute>(
							 [](auto &r)
							 {
								 r.dataId = 121;
								 r.amount = -1;
							 })));
	// 1000 becomes 2000, which is 240 + 6 * 256 + 224. The 6 is added to F1, giving F7, and 224 is
	// E0.
	cases.push_back(Make("skill", "F7 E0 06",
						 With<CharacterSkill>(
							 [](auto &r)
							 {
								 r.dataId = 1000;
								 r.level = 3;
							 })));
	cases.push_back(Make("cooldown of a guild skill", "01 02 00 00 C0 3F",
						 CharacterSkillUsage{SkillUsageType::GuildSkill, 1, 1.5f}));
	cases.push_back(Make("potion buff", "02 F1 01 04 00 00 20 41",
						 With<CharacterBuff>(
							 [](auto &r)
							 {
								 r.type = BuffType::PotionBuff;
								 r.dataId = -121;
								 r.level = 2;
								 r.buffRemainsDuration = 10.0f;
							 })));
	cases.push_back(Make("no summon", "00", CharacterSummon()));
	const auto fillSummon = [](auto &r)
	{
		r.dataId = 1;
		r.summonRemainsDuration = 1.0f;
		// Object ids are packed without zigzag. 2287 is 240 + 7 * 256 + 255, the largest value
		// that fits in two bytes; 2288 in the vehicle case is the first to need three.
		r.objectId = 2287;
		r.level = 5;
		r.exp = 121;
		r.currentHp = 100;
	};
	const auto pet = std::make_unique<CharacterSummon>();
	fillSummon(*pet);
	pet->type = SummonType::Pet;
	// The type comes first, so the reader knows whether the four bytes of a duration follow the
	// id.
	cases.push_back(Make("pet, without its duration", "02 01 00 00 00 F8 FF 0A F1 02 C8 00", CharacterSummon(*pet)));
	pet->type = SummonType::Skill;
	cases.push_back(Make("summon", "01 01 00 00 00 00 00 80 3F F8 FF 0A F1 02 C8 00", CharacterSummon(*pet)));
	cases.push_back(Make("quest", "02 01 02 06 04 08 02", CharacterQuest{1, true, {{3, 2}, {4, 1}}}));
	cases.push_back(Make("hotkey", "01 00 00 00 'a' 02 00 00 00 00", CharacterHotkey{"a", HotkeyType::Item, ""}));

	cases.push_back(Make("empty slot", "01 02 00 00 00 'ab' 00 02 00 00 00 00 00 00",
						 item(nullptr, [](auto &r) { r.amount = 0; })));
	// What follows the lock time depends on the kind of item: a weapon adds durability, ammo and
	// sockets, a pet item adds its experience, and an empty slot adds nothing.
	cases.push_back(Make("weapon with a ruby",
						 "01 02 00 00 00 'ab' " + sword + " 02 02 00 00 00 40 40 00 00 48 42 00 06 01 " + ruby,
						 item("Sword",
							  [](auto &r)
							  {
								  r.lockRemainsDuration = 3.0f;
								  r.durability = 50.0f;
								  r.ammo = 3;
								  r.sockets = {IdOf("Ruby")};
							  })));
	cases.push_back(Make("pet item", "01 02 00 00 00 'ab' " + whistle + " 02 02 00 00 00 00 00 0E",
						 item("Whistle", [](auto &r) { r.exp = 7; })));
	const std::string emptyHand = " 01 00 00 00 00 00 00 00 00 00 00 00 00";
	cases.push_back(Make("empty hands", emptyHand + emptyHand, EquipWeapons()));

	cases.push_back(Make("stored item", "03 02 00 00 00 'xy'" + emptyHand,
						 With<StorageCharacterItem>(
							 [](auto &r)
							 {
								 r.storageType = StorageType::Building;
								 r.storageOwnerId = "xy";
							 })));
	cases.push_back(Make("nothing offered", "00 00 00 00", DealingCharacterItems()));
	cases.push_back(Make("an offer", "01 00 00 00 04 00 00 00" + emptyHand,
						 With<DealingCharacterItems>([](auto &r) { r.emplace_back().nonEquipIndex = 4; })));
	cases.push_back(Make("global chat", "01 02 00 00 00 'hi' 01 00 00 00 'a' 00 00 00 00",
						 ChatMessage{ChatChannel::Global, "hi", "a", "", 0}));
	// The channel id closes a party message as four bytes; the global message above ends without
	// one.
	cases.push_back(Make("party chat", "03 02 00 00 00 'hi' 01 00 00 00 'a' 00 00 00 00 07 00 00 00",
						 ChatMessage{ChatChannel::Party, "hi", "a", "", 7}));
	cases.push_back(Make("no vehicle", "00 00", PassengingVehicle()));
	cases.push_back(Make("vehicle", "F9 00 00 01", PassengingVehicle{2288, 1}));

	const std::string member =
		"01 00 00 00 'a' 01 00 00 00 'N' 02 00 00 00 03 00 04 00 00 00 05 00 00 00 06 00 00 00 07 00 00 00";
	const SocialCharacterData leader{"a", "N", 2, 3, 4, 5, 6, 7};
	cases.push_back(Make("member", member, leader));
	PartyData party(9, true, false, "a");
	party.UpdateMember(leader);
	const std::string group = "09 00 00 00 01 00 00 00 'a' 01 00 00 00 01 00 00 00 'a' " + member;
	cases.push_back(Make("party", group + " 01 00", party));
	cases.push_back(Make("role", "01 00 00 00 'M' 01 00 0A", GuildRoleData{"M", true, false, 10}));
	GuildData guild(9, "Name", "a", {{"M", true, false, 10}, {"L"}});
	guild.SocialGroupData::UpdateMember(leader);
	guild.exp = 1;
	guild.guildMessage = "m";
	guild.gold = 2;
	guild.SetSkillLevel(IdOf("March"), 1);
	// The id is packed at run time here, so this part of the expectation follows NetWriter, unlike
	// the literal item ids above. The trailing space keeps the bytes apart for FromHex.
	NetWriter march;
	march.Packed(IdOf("March"));
	std::string marchId;
	for (const std::uint8_t byte : march.Bytes())
		marchId += fmt::format("{:02X} ", byte);
	// The guild's name is not among these bytes, so a reader cannot learn it from them.
	cases.push_back(Make("guild",
						 group +
							 " 01 00 01 00 00 00 00 00 01 00 00 00 'm' 02 00 00 00 "
							 "02 00 00 00 01 00 00 00 'M' 01 00 0A 01 00 00 00 'L' 00 00 00 "
							 "01 00 00 00 01 00 00 00 'a' 00 01 00 00 00 " +
							 marchId + "02",
						 guild));

	PlayerCharacterData character;
	character.id = "ab";
	character.dataId = 1;
	character.entityId = 2;
	character.factionId = 3;
	character.characterName = "N";
	character.level = 4;
	character.exp = 5;
	character.currentHp = 121;
	character.statPoint = -1;
	character.gold = 1000;
	character.currentMapName = "M";
	character.currentPosition = {1.0f, 0.0f, 0.0f};
	character.lastUpdate = 6;
	character.partyId = 77; // not serialized
	character.attributes.Add(CharacterAttribute::Create(121, 1));
	character.skills.Add(CharacterSkill::Create(1, 1));
	character.equipWeaponSet = 1;
	cases.push_back(Make("whole character",
						 "02 00 00 00 'ab' 02 04 06 01 00 00 00 'N' 08 0A F1 02 00 00 00 00 01 00 F7 E0 00 00 "
						 "01 00 00 00 'M' 00 00 80 3F 00 00 00 00 00 00 00 00 "
						 "00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 0C "
						 "01 F1 02 02 00 01 00 02 02 00 00 00 00 00 00 00 00 01 00",
						 character));
	return cases;
}

}

TEST(WireFormat, MatchesExpectedBytes)
{
	SmallGame game;
	for (const Case &c : AllCases())
	{
		SCOPED_TRACE(c.what);
		EXPECT_EQ(c.written, FromHex(c.hex));
		NetReader reader(c.written);
		EXPECT_EQ(c.readAndWrite(reader), c.written);
		EXPECT_FALSE(reader.HasFailed());
		EXPECT_TRUE(reader.IsAtEnd());
	}
}

TEST(WireFormat, OmitsOwnerOnlyFieldsForOthers)
{
	SmallGame game;
	const auto sword = Item("Sword");
	sword->ammo = 3;
	NetWriter writer;
	// With false, the leading flag is 00 instead of 01, and the id, lock time and durability are
	// left out.
	sword->Serialize(writer, false);
	EXPECT_EQ(writer.Bytes(), FromHex("00 FB FA 0A AB 7F 02 02 00 06 00"));

	// Omitted fields keep their values.
	const auto seen = sword->Clone();
	// Ammo is sent, so it must come back as 3, while the fields that were not sent must survive
	// for the two items to be equal.
	seen->ammo = 0;
	NetReader reader(writer.Bytes());
	seen->Deserialize(reader);
	EXPECT_EQ(*seen, *sword);
}

TEST(WireFormat, ToleratesMalformedInput)
{
	SmallGame game;
	// The fixed seed repeats the same mutations on each run, so a failure can be reproduced.
	std::mt19937 random(7);
	for (const Case &c : AllCases())
	{
		SCOPED_TRACE(c.what);
		// No proper prefix is a complete record, so each cut must be reported, including the empty
		// buffer.
		for (std::size_t length = 0; length < c.written.size(); ++length)
		{
			NetReader reader(std::span(c.written).first(length));
			c.readAndWrite(reader);
			EXPECT_TRUE(reader.HasFailed()) << length;
		}
		for (int run = 0; run < 2000; ++run)
		{
			// Mutating valid input reaches more code than random bytes do.
			Bytes bytes = c.written;
			// Adds 0 to 63 zero bytes, so surplus input occurs too. The size is never 0 in the
			// modulo below, because each case writes at least one byte.
			bytes.resize(bytes.size() + random() % 64);
			// Odd runs start at the first byte. Even runs keep what lies before a random offset,
			// so the damage also reaches later fields.
			const std::size_t from = run % 2 ? 0 : random() % bytes.size();
			for (std::size_t i = from; i < bytes.size(); i += 1 + random() % 8)
				bytes[i] = static_cast<std::uint8_t>(random() % 4 ? random() : 0xFF);
			NetReader reader(bytes);
			// Such input may still be readable, so neither outcome is demanded; the function
			// itself verifies that a failed read changed nothing.
			c.readAndWrite(reader);
		}
	}
}

TEST(WireFormat, TruncatesOversizedLists)
{
	SmallGame game;
	PlayerCharacterData many;
	for (int i = 1; i <= 300; ++i)
	{
		many.attributes.Add(CharacterAttribute::Create(i, 1));
		many.skills.Add(CharacterSkill::Create(i, 1));
	}
	// Level 9 marks the first skill for the search below: the count 300 is 2C 01, low byte first,
	// then id 1 is 02 and level 9 is 12.
	many.skills[0]->level = 9;
	const Bytes bytes = BytesOf(many);
	EXPECT_THAT(std::string(bytes.begin(), bytes.end()), testing::HasSubstr(std::string("\x2C\x01\x02\x12", 4)));

	PlayerCharacterData read;
	NetReader reader(bytes);
	read.Deserialize(reader);
	EXPECT_TRUE(reader.IsAtEnd());
	// The attribute count is one byte, so 255 of 300 are kept, while the two-byte skill count
	// holds them all. Skills are read after attributes, so they arrive intact only if the writer
	// dropped the surplus entries along with capping the count.
	EXPECT_EQ(read.attributes.Count(), 255);
	EXPECT_EQ(read.skills.Count(), 300);
}

}
