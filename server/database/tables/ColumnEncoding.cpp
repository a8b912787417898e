/*
 * Converts between in-memory integer lists or maps and the delimited text kept in one column, and
 * escapes text for LIKE. Each writer ends every entry with a semicolon, and the matching reader
 * splits on it and parses the numbers through ParseEntry, which throws on bad input.
 */
#include "server/database/tables/ColumnEncoding.h"

#include <fmt/core.h>

#include "engine/core/text/Text.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

std::int32_t ParseEntry(std::string_view text)
{
	int value = 0;
	if (!ParseNumber(Trim(text), value))
		throw DatabaseError(fmt::format("\"{}\" in an integer list is not an integer", text));
	return value;
}

}

std::string WriteSockets(const std::vector<std::int32_t> &sockets)
{
	std::string text;
	for (const std::int32_t dataId : sockets)
		text += fmt::format("{};", dataId);
	return text;
}

std::vector<std::int32_t> ReadSockets(std::string_view text)
{
	std::vector<std::int32_t> sockets;
	// The final semicolon leaves an empty piece, which is skipped.
	for (const std::string &piece : Split(text, ';'))
		if (!piece.empty())
			sockets.push_back(ParseEntry(piece));
	return sockets;
}

std::string WriteKillMonsters(const std::map<std::int32_t, std::int32_t> &killMonsters)
{
	std::string text;
	for (const auto &[dataId, count] : killMonsters)
		text += fmt::format("{}:{};", dataId, count);
	return text;
}

std::map<std::int32_t, std::int32_t> ReadKillMonsters(std::string_view text)
{
	std::map<std::int32_t, std::int32_t> killMonsters;
	// If an id is repeated, the last count wins: "101:3;101:5;" gives 5.
	for (const std::string &piece : Split(text, ';'))
		if (const auto parts = Split(piece, ':'); parts.size() == 2)
			killMonsters[ParseEntry(parts[0])] = ParseEntry(parts[1]);
	return killMonsters;
}

std::string EscapeLike(std::string_view text)
{
	std::string pattern;
	for (const char c : text)
	{
		// The escape character needs escaping too: "5%!" becomes "5!%!!".
		if (c == '!' || c == '%' || c == '_')
			pattern += '!';
		pattern += c;
	}
	return pattern;
}
}
