/*
 * Parses JSON text into a tree of Json values that know their source lines, and writes such trees
 * back to text. Json::Parse runs nlohmann-json's SAX parser over a LineCountingIterator, which
 * advances the line number inside a JsonReader; the reader stamps that number on each value it
 * inserts and puts it into error messages. Writing goes through a temporary library value that
 * ToString dumps. Paths are found by address, so PathOf needs a reference into the same tree, not
 * a copy.
 */
#include "engine/core/content/Json.h"

#include <limits>
#include <unordered_set>

#include <nlohmann/json.hpp>

namespace Talvaro
{

namespace
{

using LibraryJson = nlohmann::ordered_json;

// Also bounds the recursion of ToLibraryJson and FindPath over parsed trees. Trees assembled in
// code aren't checked.
constexpr std::size_t maxDepth = 64;

// Input iterator that counts lines for the parser. The count lags by one character, because the parser has already read
// past a value when it reports it.
class LineCountingIterator
{
public:
	using char_type = char;
	using value_type = char;
	using difference_type = std::ptrdiff_t;
	using pointer = const char *;
	using reference = const char &;
	using iterator_category = std::input_iterator_tag;

	LineCountingIterator(const char *at, int *line) : at(at), line(line) {}
	reference operator*() const { return *at; }
	LineCountingIterator &operator++()
	{
		if (lastWasNewline && line)
			++*line;
		lastWasNewline = *at == '\n';
		++at;
		return *this;
	}
	LineCountingIterator operator++(int)
	{
		LineCountingIterator before = *this;
		++*this;
		return before;
	}
	// Compares positions only, so the end iterator matches although it has no counter.
	bool operator==(const LineCountingIterator &other) const { return at == other.at; }
	bool operator!=(const LineCountingIterator &other) const { return at != other.at; }

private:
	const char *at;
	// Borrowed from the JsonReader and shared by copies of the iterator; null for the end
	// iterator.
	int *line;
	bool lastWasNewline = false;
};

LibraryJson ToLibraryJson(const Json &json)
{
	switch (json.GetKind())
	{
	case Json::Kind::Null:
		break;
	case Json::Kind::Bool:
		return json.AsBool();
	case Json::Kind::Integer:
		return json.AsInteger();
	case Json::Kind::Float:
		return json.AsNumber();
	case Json::Kind::String:
		return json.AsString();
	case Json::Kind::Array:
	{
		LibraryJson array = LibraryJson::array();
		for (const Json &item : json.Items())
			array.push_back(ToLibraryJson(item));
		return array;
	}
	case Json::Kind::Object:
	{
		LibraryJson object = LibraryJson::object();
		for (const auto &[key, value] : json.Members())
			object[key] = ToLibraryJson(value);
		return object;
	}
	}
	// Null values leave the switch and end here; nullptr converts to a JSON null.
	return nullptr;
}

}

// SAX handler that builds the tree and records line numbers.
class JsonReader : public nlohmann::json_sax<LibraryJson>
{
public:
	int line = 1;
	Json root;
	std::string errorMessage;

	bool null() override { return Add(Json()); }
	bool boolean(bool value) override { return Add(Json(value)); }
	bool number_integer(number_integer_t value) override { return Add(Json(static_cast<std::int64_t>(value))); }
	bool number_unsigned(number_unsigned_t value) override
	{
		// Values above the signed 64-bit maximum become floats instead of wrapping to negative
		// numbers: 9223372036854775807 stays an integer, 9223372036854775808 doesn't.
		return value > static_cast<number_unsigned_t>(std::numeric_limits<std::int64_t>::max())
				   ? Add(Json(static_cast<double>(value)))
				   : Add(Json(static_cast<std::int64_t>(value)));
	}
	bool number_float(number_float_t value, const string_t &) override { return Add(Json(value)); }
	bool string(string_t &value) override { return Add(Json(std::move(value))); }
	bool binary(binary_t &) override { return false; }

	bool start_object(std::size_t) override { return Open(Json::Kind::Object); }
	bool start_array(std::size_t) override { return Open(Json::Kind::Array); }
	bool end_object() override
	{
		// Only objects with more than 16 members have a set in `keys`, added by key() on the 17th,
		// so only those may remove one.
		if (open.back()->members.size() > linearSearchLimit)
			keys.pop_back();
		open.pop_back();
		return true;
	}
	bool end_array() override
	{
		open.pop_back();
		return true;
	}

	bool key(string_t &name) override
	{
		auto &members = open.back()->members;
		bool isDuplicate = false;
		if (members.size() < linearSearchLimit)
			for (const auto &member : members)
				isDuplicate = isDuplicate || member.first == name;
		else
		{
			// The 17th key creates the set and fills it with the 16 before it. Nested objects
			// remove theirs when they close, so the last set always belongs to the innermost open
			// object.
			if (members.size() == linearSearchLimit)
			{
				keys.emplace_back();
				for (const auto &member : members)
					keys.back().insert(member.first);
			}
			isDuplicate = !keys.back().insert(name).second;
		}
		if (isDuplicate)
			return Fail("\"" + name + "\" is a duplicate key");
		// The null is a placeholder that Insert overwrites when the value arrives.
		members.emplace_back(std::move(name), Json());
		return true;
	}

	bool parse_error(std::size_t, const std::string &, const LibraryJson::exception &error) override
	{
		std::string text = error.what();
		// Strip the prefix "[json.exception.parse_error.101] parse error at line 1, column 2: ".
		if (const auto at = text.find(": "); at != text.npos)
			text = text.substr(at + 2);
		return Fail(text);
	}

private:
	static constexpr std::size_t linearSearchLimit = 16;

	// Returning false makes the library stop parsing, so the first error is the one reported.
	bool Fail(const std::string &reason)
	{
		errorMessage = "line " + std::to_string(line) + ": " + reason;
		return false;
	}

	Json *Insert(Json value)
	{
		// A container is inserted when it opens, so its line is that of its opening bracket.
		value.line = line;
		if (open.empty())
			return &(root = std::move(value));
		Json &parent = *open.back();
		if (parent.kind == Json::Kind::Array)
			return &parent.items.emplace_back(std::move(value));
		// In an object, the value belongs to the member that key() added last.
		return &(parent.members.back().second = std::move(value));
	}
	bool Add(Json value) { return Insert(std::move(value)), true; }
	bool Open(Json::Kind kind)
	{
		// With 64 containers open, the 65th is refused.
		if (open.size() >= maxDepth)
			return Fail("more than " + std::to_string(maxDepth) + " levels of nesting");
		Json value;
		value.kind = kind;
		open.push_back(Insert(std::move(value)));
		return true;
	}

	std::vector<Json *> open; // only the innermost container grows, so these pointers stay valid
	std::vector<std::unordered_set<std::string>> keys; // duplicate detection for large open objects
};

Json Json::Array(std::vector<Json> values)
{
	Json json;
	json.kind = Kind::Array;
	json.items = std::move(values);
	return json;
}

Json Json::Object(std::vector<Member> values)
{
	// Keys aren't checked here, so the caller must keep them unique: of two equal keys, Find
	// returns the first value but ToString writes the last.
	Json json;
	json.kind = Kind::Object;
	json.members = std::move(values);
	return json;
}

Result<Json> Json::Parse(std::string_view text)
{
	// Drops a leading UTF-8 byte order mark, which some editors write and which isn't part of the
	// JSON value.
	if (text.starts_with("\xEF\xBB\xBF"))
		text.remove_prefix(3);
	JsonReader reader;
	// Only the start iterator gets the counter. `reader` has to outlive the call, since the
	// iterator writes to its `line`.
	const bool isValid = LibraryJson::sax_parse(LineCountingIterator(text.data(), &reader.line),
												LineCountingIterator(text.data() + text.size(), nullptr), &reader);
	if (!isValid)
		return Failure{reader.errorMessage.empty() ? "invalid JSON" : reader.errorMessage};
	// The explicit move is needed because `root` is a member, which a return statement would
	// otherwise copy.
	return std::move(reader.root);
}

std::string Json::ToString(bool indent) const
{
	// Indents with one tab per level, or writes a single line for -1. Non-ASCII text is kept as it
	// is, not escaped.
	std::string text = ToLibraryJson(*this).dump(indent ? 1 : -1, '\t', false, LibraryJson::error_handler_t::replace);
	if (indent)
		text += '\n';
	return text;
}

std::string_view Json::KindName() const
{
	switch (kind)
	{
	case Kind::Null:
		return "null";
	case Kind::Bool:
		return "a bool";
	case Kind::Integer:
		return "an integer";
	case Kind::Float:
		return "a number";
	case Kind::String:
		return "a string";
	case Kind::Array:
		return "an array";
	case Kind::Object:
		return "an object";
	}
	return "";
}

const Json *Json::Find(std::string_view key) const
{
	// Linear search; values other than objects have no members and give null.
	for (const Member &member : members)
		if (member.first == key)
			return &member.second;
	return nullptr;
}

bool Json::FindPath(const Json &inner, std::string &path) const
{
	// Compares addresses, so an equal value elsewhere in the tree doesn't match.
	if (this == &inner)
		return true;
	const std::size_t length = path.size();
	for (std::size_t i = 0; i < items.size(); ++i)
	{
		path += '[' + std::to_string(i) + ']';
		if (items[i].FindPath(inner, path))
			return true;
		// Removes the failed step before the next try. Looking for the 7 in {"a": [5, 7]}, the
		// path goes "a", "a[0]", back to "a", then "a[1]".
		path.resize(length);
	}
	for (const Member &member : members)
	{
		path += (path.empty() ? "" : ".") + member.first;
		if (member.second.FindPath(inner, path))
			return true;
		path.resize(length);
	}
	return false;
}

std::string Json::PathOf(const Json &inner) const
{
	// The result is also empty when `inner` is this value itself.
	std::string path;
	return FindPath(inner, path) ? path : std::string();
}

}
