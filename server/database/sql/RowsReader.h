#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace Talvaro::MMO
{

// What a database column can hold: nothing, a whole number, a fraction or a text (any bytes).
using SqlValue = std::variant<std::monostate, std::int64_t, double, std::string>;

// The complete result of a query: it needs no connection any more.
//
//   while (reader.Read())
//       ids.push_back(reader.GetString("id"));
//
// The getters read from the current row and throw a DatabaseError when there is none, no such column, or when the value
// doesn't fit: a text that is no number, a number out of range, nothing where a number belongs.
class RowsReader
{
public:
	// Goes to the next row; false when there is none.
	bool Read();
	// Back to before the first row.
	void ResetReader() { currentRow = -1; }

	int RowCount() const { return static_cast<int>(data.size()); }
	bool HasRows() const { return !data.empty(); }

	std::string GetString(std::string_view column) const; // empty for nothing
	bool GetBoolean(std::string_view column) const { return GetInt64(column) != 0; }
	std::uint8_t GetByte(std::string_view column) const { return GetInteger<std::uint8_t>(column); }
	std::int8_t GetSByte(std::string_view column) const { return GetInteger<std::int8_t>(column); }
	std::int16_t GetInt16(std::string_view column) const { return GetInteger<std::int16_t>(column); }
	std::int32_t GetInt32(std::string_view column) const { return GetInteger<std::int32_t>(column); }
	std::int64_t GetInt64(std::string_view column) const;
	float GetFloat(std::string_view column) const { return static_cast<float>(GetDouble(column)); }
	double GetDouble(std::string_view column) const;
	// Milliseconds since 0001-01-01 00:00:00.
	std::int64_t GetDateTime(std::string_view column) const;

	const SqlValue &GetObject(std::string_view column) const;
	const SqlValue &GetObject(std::size_t column) const;

	// Filled by the connections.
	std::vector<std::string> columns;
	std::vector<std::vector<SqlValue>> data;

private:
	template <class T> T GetInteger(std::string_view column) const
	{
		const std::int64_t value = GetInt64(column);
		if (static_cast<T>(value) != value)
			FailToRead(column, "is out of range");
		return static_cast<T>(value);
	}
	[[noreturn]] static void FailToRead(std::string_view column, std::string_view why);

	int currentRow = -1;
};

// Milliseconds from 0001-01-01 00:00:00 to a time written as "2020-01-01 00:00:00", with or without a fraction of a
// second; -1 when the text is anything else.
std::int64_t ParseDateTime(std::string_view text);

}
