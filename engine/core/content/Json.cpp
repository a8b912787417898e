#include "engine/core/content/Json.h"

#include <cmath>
#include <cstdio>
#include <istream>
#include <limits>
#include <unordered_set>

#include <nlohmann/json.hpp>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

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

void WriteText(std::string &out, std::string_view bytes)
{
	// Broken letters are replaced: no reader takes a file with them.
	const std::string text = FromCodePoints(ToCodePoints(bytes));
	out += '"';
	for (const char c : text)
	{
		switch (c)
		{
		case '"':
			out += "\\\"";
			break;
		case '\\':
			out += "\\\\";
			break;
		case '\n':
			out += "\\n";
			break;
		case '\r':
			out += "\\r";
			break;
		case '\t':
			out += "\\t";
			break;
		default:
			if (static_cast<unsigned char>(c) < 0x20)
			{
				char code[8];
				std::snprintf(code, sizeof code, "\\u%04x", static_cast<unsigned>(c));
				out += code;
			}
			else
				out += c;
		}
	}
	out += '"';
}

void Write(std::string &out, const Json &json, bool indent, int depth)
{
	const auto breakLine = [&](int level)
	{
		if (!indent)
			return;
		out += '\n';
		out.append(static_cast<std::size_t>(level), '\t');
	};
	switch (json.What())
	{
	case Json::Kind::Null:
		out += "null";
		break;
	case Json::Kind::Flag:
		out += json.Flag() ? "true" : "false";
		break;
	case Json::Kind::Integer:
		out += std::to_string(json.Integer());
		break;
	case Json::Kind::Fraction:
	{
		if (!std::isfinite(json.Number()))
		{
			out += "null";
			break;
		}
		std::string number = PlainNumber(json.Number());
		if (number.find_first_of(".e") == number.npos)
			number += ".0"; // stays a fraction when it is read again
		out += number;
		break;
	}
	case Json::Kind::Text:
		WriteText(out, json.Text());
		break;
	case Json::Kind::List:
		out += '[';
		for (std::size_t i = 0; i < json.Items().size(); ++i)
		{
			if (i)
				out += indent ? "," : ", ";
			breakLine(depth + 1);
			Write(out, json.Items()[i], indent, depth + 1);
		}
		if (!json.Items().empty())
			breakLine(depth);
		out += ']';
		break;
	case Json::Kind::Object:
		out += '{';
		for (std::size_t i = 0; i < json.Members().size(); ++i)
		{
			if (i)
				out += indent ? "," : ", ";
			breakLine(depth + 1);
			WriteText(out, json.Members()[i].first);
			out += ": ";
			Write(out, json.Members()[i].second, indent, depth + 1);
		}
		if (!json.Members().empty())
			breakLine(depth);
		out += '}';
		break;
	}
}

}

// Builds the tree from the parser's events.
class JsonReader : public nlohmann::json_sax<nlohmann::json>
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

	bool parse_error(std::size_t, const std::string &, const nlohmann::json::exception &error) override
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
	const bool isGood = nlohmann::json::sax_parse(CountingInput(text.data(), &reader.line),
												  CountingInput(text.data() + text.size(), nullptr), &reader);
	if (!isGood)
		return Failure{reader.problem.empty() ? "not a JSON text" : reader.problem};
	return std::move(reader.root);
}

std::string Json::ToText(bool indent) const
{
	std::string text;
	Write(text, *this, indent, 0);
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
