#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

namespace Talvaro::MMO
{

// A column value: NULL, an integer, a floating-point number or a byte string.
using SqlValue = std::variant<std::monostate, std::int64_t, double, std::string>;

// A fully buffered query result, independent of the connection.
//
//   while (reader.Read())
//       ids.push_back(reader.GetString("id"));
//
// The getters read from the current row. They throw DatabaseError if there is no current row or no such column, or if
// the value cannot be converted: a non-numeric string, an out-of-range number, or NULL for a number.
class RowsReader
{
public:
	// Advances to the next row. Returns false at the end.
	bool Read();
	// Rewinds to before the first row.
	void ResetReader() { currentRow = -1; }

	int RowCount() const { return static_cast<int>(data.size()); }
	bool HasRows() const { return !data.empty(); }

	std::string GetString(std::string_view column) const; // empty for NULL
	bool GetBoolean(std::string_view column) const { return GetInt64(column) != 0; }
	std::uint8_t GetByte(std::string_view column) const { return GetInteger<std::uint8_t>(column); }
	std::int8_t GetSByte(std::string_view column) const { return GetInteger<std::int8_t>(column); }
	std::int16_t GetInt16(std::string_view column) const { return GetInteger<std::int16_t>(column); }
	std::int32_t GetInt32(std::string_view column) const { return GetInteger<std::int32_t>(column); }
	std::int64_t GetInt64(std::string_view column) const;
	float GetFloat(std::string_view column) const { return static_cast<float>(GetDouble(column)); }
	double GetDouble(std::string_view column) const;
	// Chooses the getter by the variable's type.
	template <class T> void Get(std::string_view column, T &value) const
	{
		if constexpr (std::is_same_v<T, std::string>)
			value = GetString(column);
		else if constexpr (std::is_same_v<T, float>)
			value = GetFloat(column);
		else
			value = GetInteger<T>(column);
	}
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
			ThrowColumnError(column, "is out of range");
		return static_cast<T>(value);
	}
	[[noreturn]] static void ThrowColumnError(std::string_view column, std::string_view reason);

	int currentRow = -1;
};

// Parses "2020-01-01 00:00:00", with optional fractional seconds, into milliseconds since 0001-01-01 00:00:00. Returns
// -1 for malformed input.
std::int64_t ParseDateTime(std::string_view text);

}
