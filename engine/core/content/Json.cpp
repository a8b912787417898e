#include "engine/core/content/Json.h"

#include <limits>
#include <unordered_set>

#include <nlohmann/json.hpp>

namespace Talvaro
{

namespace
{

using LibraryJson = nlohmann::ordered_json;

constexpr std::size_t deepest = 64;

// Hands the text to the parser letter by letter and knows the line of the one before the last, where a value ended that
// the parser has just reported.
class CountingInput
{
public:
	using char_type = char;
	using value_type = char;
	using difference_type = std::ptrdiff_t;
	using pointer = const char *;
	using reference = const char &;
	using iterator_category = std::input_iterator_tag;

	CountingInput(const char *at, int *line) : at(at), line(line) {}
	reference operator*() const { return *at; }
	CountingInput &operator++()
	{
		if (lastWasBreak && line)
			++*line;
		lastWasBreak = *at == '\n';
		++at;
		return *this;
	}
	CountingInput operator++(int)
	{
		CountingInput before = *this;
		++*this;
		return before;
	}
	bool operator==(const CountingInput &other) const { return at == other.at; }
	bool operator!=(const CountingInput &other) const { return at != other.at; }

private:
	const char *at;
	int *line;
	bool lastWasBreak = false;
};

LibraryJson ToLibraryJson(const Json &json)
{
	switch (json.What())
	{
	case Json::Kind::Null:
		break;
	case Json::Kind::Flag:
		return json.Flag();
	case Json::Kind::Integer:
		return json.Integer();
	case Json::Kind::Fraction:
		return json.Number();
	case Json::Kind::Text:
		return json.Text();
	case Json::Kind::List:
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
	return nullptr;
}

}

// Builds the tree from the parser's events.
class JsonReader : public nlohmann::json_sax<LibraryJson>
{
public:
	int line = 1;
	Json root;
	std::string problem;

	bool null() override { return Add(Json()); }
	bool boolean(bool value) override { return Add(Json(value)); }
	bool number_integer(number_integer_t value) override { return Add(Json(static_cast<std::int64_t>(value))); }
	bool number_unsigned(number_unsigned_t value) override
	{
		return value > static_cast<number_unsigned_t>(std::numeric_limits<std::int64_t>::max())
				   ? Add(Json(static_cast<double>(value)))
				   : Add(Json(static_cast<std::int64_t>(value)));
	}
	bool number_float(number_float_t value, const string_t &) override { return Add(Json(value)); }
	bool string(string_t &value) override { return Add(Json(std::move(value))); }
	bool binary(binary_t &) override { return false; }

	bool start_object(std::size_t) override { return Open(Json::Kind::Object); }
	bool start_array(std::size_t) override { return Open(Json::Kind::List); }
	bool end_object() override
	{
		if (open.back()->members.size() > fewKeys)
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
		bool isKnown = false;
		if (members.size() < fewKeys)
			for (const auto &member : members)
				isKnown = isKnown || member.first == name;
		else
		{
			if (members.size() == fewKeys)
			{
				keys.emplace_back();
				for (const auto &member : members)
					keys.back().insert(member.first);
			}
			isKnown = !keys.back().insert(name).second;
		}
		if (isKnown)
			return Fail("\"" + name + "\" stands here twice");
		members.emplace_back(std::move(name), Json());
		return true;
	}

	bool parse_error(std::size_t, const std::string &, const LibraryJson::exception &error) override
	{
		std::string text = error.what();
		// "[json.exception.parse_error.101] parse error at line 1, column 2: syntax error while ..." keeps its last
		// part.
		if (const auto at = text.find(": "); at != text.npos)
			text = text.substr(at + 2);
		return Fail(text);
	}

private:
	static constexpr std::size_t fewKeys = 16;

	bool Fail(const std::string &reason)
	{
		problem = "line " + std::to_string(line) + ": " + reason;
		return false;
	}

	Json *Place(Json value)
	{
		value.line = line;
		if (open.empty())
			return &(root = std::move(value));
		Json &parent = *open.back();
		if (parent.kind == Json::Kind::List)
			return &parent.items.emplace_back(std::move(value));
		return &(parent.members.back().second = std::move(value));
	}
	bool Add(Json value) { return Place(std::move(value)), true; }
	bool Open(Json::Kind kind)
	{
		if (open.size() >= deepest)
			return Fail("more than " + std::to_string(deepest) + " levels");
		Json value;
		value.kind = kind;
		open.push_back(Place(std::move(value)));
		return true;
	}

	std::vector<Json *> open; // only the innermost grows, so the addresses of the outer ones stay
	std::vector<std::unordered_set<std::string>> keys; // of open objects with many members
};

Json Json::List(std::vector<Json> values)
{
	Json json;
	json.kind = Kind::List;
	json.items = std::move(values);
	return json;
}

Json Json::Object(std::vector<Member> values)
{
	Json json;
	json.kind = Kind::Object;
	json.members = std::move(values);
	return json;
}

Result<Json> Json::Parse(std::string_view text)
{
	if (text.starts_with("\xEF\xBB\xBF"))
		text.remove_prefix(3);
	JsonReader reader;
	const bool isGood = LibraryJson::sax_parse(CountingInput(text.data(), &reader.line),
												  CountingInput(text.data() + text.size(), nullptr), &reader);
	if (!isGood)
		return Failure{reader.problem.empty() ? "not a JSON text" : reader.problem};
	return std::move(reader.root);
}

std::string Json::ToText(bool indent) const
{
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
	case Kind::Flag:
		return "true or false";
	case Kind::Integer:
		return "a whole number";
	case Kind::Fraction:
		return "a number";
	case Kind::Text:
		return "a text";
	case Kind::List:
		return "a list";
	case Kind::Object:
		return "an object";
	}
	return "";
}

const Json *Json::Find(std::string_view key) const
{
	for (const Member &member : members)
		if (member.first == key)
			return &member.second;
	return nullptr;
}

bool Json::FindPath(const Json &inner, std::string &path) const
{
	if (this == &inner)
		return true;
	const std::size_t length = path.size();
	for (std::size_t i = 0; i < items.size(); ++i)
	{
		path += '[' + std::to_string(i) + ']';
		if (items[i].FindPath(inner, path))
			return true;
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
	std::string path;
	return FindPath(inner, path) ? path : std::string();
}

}
