/*
 * Steps through a buffered query result and converts its cells on request. Lookups by name scan
 * the column names and pass the index of the first match to the checked GetObject overload. The
 * number getters accept integers, floating-point numbers and numeric text, and the narrower
 * integer getters build on GetInt64. GetDateTime turns the -1 that ParseDateTime returns for
 * malformed text into an exception.
 */
#include "server/database/sql/RowsReader.h"

#include <charconv>
#include <chrono>
#include <cmath>

#include <fmt/core.h>

#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

// Succeeds only if the number fills the whole text, so "12a", " 5" and "" fail.
template <class T> bool ParseExact(std::string_view text, T &value)
{
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
	return error == std::errc() && end == text.data() + text.size();
}

}

bool RowsReader::Read()
{
	if (currentRow + 1 >= RowCount())
		return false;
	++currentRow;
	return true;
}

void RowsReader::ThrowColumnError(std::string_view column, std::string_view reason)
{
	throw DatabaseError(fmt::format("Column \"{}\" {}", column, reason));
}

const SqlValue &RowsReader::GetObject(std::size_t column) const
{
	// The row is -1 until the first Read and after ResetReader.
	if (currentRow < 0 || column >= columns.size())
		throw DatabaseError(fmt::format("Column {} is out of range, or there is no current row", column));
	return data[static_cast<std::size_t>(currentRow)][column];
}

const SqlValue &RowsReader::GetObject(std::string_view column) const
{
	for (std::size_t i = 0; i < columns.size(); ++i)
		if (columns[i] == column)
			return GetObject(i);
	ThrowColumnError(column, "is not in the result");
}

std::string RowsReader::GetString(std::string_view column) const
{
	const SqlValue &value = GetObject(column);
	if (const auto *text = std::get_if<std::string>(&value))
		return *text;
	if (const auto *integer = std::get_if<std::int64_t>(&value))
		return fmt::format("{}", *integer);
	if (const auto *real = std::get_if<double>(&value))
		return fmt::format("{}", *real);
	return {};
}

std::int64_t RowsReader::GetInt64(std::string_view column) const
{
	const SqlValue &value = GetObject(column);
	if (const auto *integer = std::get_if<std::int64_t>(&value))
		return *integer;
	if (const auto *real = std::get_if<double>(&value))
	{
		const double rounded = std::nearbyint(*real);
		// Negated so that NaN fails too. The limit lies just below 2^63, about 9.223e18, beyond
		// which the cast would be undefined.
		if (!(std::abs(rounded) < 9.2e18))
			ThrowColumnError(column, "is out of range");
		return static_cast<std::int64_t>(rounded);
	}
	std::int64_t parsed = 0;
	// NULL is none of the three types, so `text` is null and it ends here as well.
	if (const auto *text = std::get_if<std::string>(&value); !text || !ParseExact(*text, parsed))
		ThrowColumnError(column, "is not an integer");
	return parsed;
}

double RowsReader::GetDouble(std::string_view column) const
{
	const SqlValue &value = GetObject(column);
	if (const auto *real = std::get_if<double>(&value))
		return *real;
	if (const auto *integer = std::get_if<std::int64_t>(&value))
		return static_cast<double>(*integer);
	double parsed = 0.0;
	if (const auto *text = std::get_if<std::string>(&value); !text || !ParseExact(*text, parsed))
		ThrowColumnError(column, "is not a number");
	return parsed;
}

std::int64_t RowsReader::GetDateTime(std::string_view column) const
{
	const SqlValue &value = GetObject(column);
	const auto *text = std::get_if<std::string>(&value);
	const std::int64_t time = text ? ParseDateTime(*text) : -1;
	if (time < 0)
		ThrowColumnError(column, "is not a date and time");
	return time;
}

std::int64_t ParseDateTime(std::string_view text)
{
	// 0123456789012345678
	// 2020-01-01 00:00:00
	int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, milliseconds = 0;
	// The length test must come first, as it makes the fixed positions below valid.
	if (text.size() < 19 || text[4] != '-' || text[7] != '-' || (text[10] != ' ' && text[10] != 'T') ||
		text[13] != ':' || text[16] != ':' || !ParseExact(text.substr(0, 4), year) ||
		!ParseExact(text.substr(5, 2), month) || !ParseExact(text.substr(8, 2), day) ||
		!ParseExact(text.substr(11, 2), hour) || !ParseExact(text.substr(14, 2), minute) ||
		!ParseExact(text.substr(17, 2), second))
		return -1;
	if (text.size() > 19)
	{
		std::string digits(text.substr(20));
		// Pads or cuts to milliseconds: ".5" becomes 500 and ".123456" becomes 123.
		digits.resize(3, '0');
		if (text[19] != '.' || !ParseExact(std::string_view(digits), milliseconds))
			return -1;
	}

	using namespace std::chrono;
	const year_month_day date{std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
							  std::chrono::day(static_cast<unsigned>(day))};
	const year_month_day first{std::chrono::year(1), January, std::chrono::day(1)};
	// The lower bounds are needed because from_chars accepts a minus sign, as in "-1".
	if (!date.ok() || year < 1 || hour > 23 || minute > 59 || second > 59 || hour < 0 || minute < 0 || second < 0)
		return -1;
	const std::int64_t days = (sys_days(date) - sys_days(first)).count();
	// "0001-01-02 00:00:01" has days = 1 and gives (86400 + 1) * 1000 = 86401000.
	return (((days * 24 + hour) * 60 + minute) * 60 + second) * 1000 + milliseconds;
}

}
