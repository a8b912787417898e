#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/text/Result.h"

namespace Talvaro
{

// A JSON value that remembers the line on which it stood. Flags, whole numbers, fractions, texts, lists and objects
// stay told apart; members keep their order.
class Json
{
public:
	enum class Kind
	{
		Null,
		Flag,
		Integer,
		Fraction,
		Text,
		List,
		Object,
	};
	using Member = std::pair<std::string, Json>;

	Json() = default;
	Json(bool value) : kind(Kind::Flag), integer(value) {}
	Json(int value) : kind(Kind::Integer), integer(value) {}
	Json(std::int64_t value) : kind(Kind::Integer), integer(value) {}
	Json(double value) : kind(Kind::Fraction), fraction(value) {}
	Json(std::string value) : kind(Kind::Text), text(std::move(value)) {}
	Json(const char *value) : kind(Kind::Text), text(value) {}
	static Json List(std::vector<Json> items);
	static Json Object(std::vector<Member> members);

	// Refuses duplicate keys, more than 64 levels and anything behind the value; the reason names the line.
	static Result<Json> Parse(std::string_view text);
	// On one line; with `indent`, one value a line.
	std::string ToText(bool indent = false) const;

	Kind What() const { return kind; }
	bool IsNull() const { return kind == Kind::Null; }
	bool IsFlag() const { return kind == Kind::Flag; }
	bool IsInteger() const { return kind == Kind::Integer; }
	bool IsNumber() const { return kind == Kind::Integer || kind == Kind::Fraction; }
	bool IsText() const { return kind == Kind::Text; }
	bool IsList() const { return kind == Kind::List; }
	bool IsObject() const { return kind == Kind::Object; }
	std::string_view KindName() const; // "a text", "a list"

	// The value, or a zero, empty one when it is of another kind.
	bool Flag() const { return kind == Kind::Flag && integer != 0; }
	std::int64_t Integer() const { return kind == Kind::Integer ? integer : 0; }
	double Number() const { return kind == Kind::Integer ? static_cast<double>(integer) : fraction; }
	const std::string &Text() const { return text; }
	const std::vector<Json> &Items() const { return items; }
	const std::vector<Member> &Members() const { return members; }
	const Json *Find(std::string_view key) const;

	int Line() const { return line; } // from 1; 0 for values made by code

	// "components.Bell.tone[2]": where `inner`, a part of this value, stands. Empty when it is none.
	std::string PathOf(const Json &inner) const;

private:
	friend class JsonReader;
	bool FindPath(const Json &inner, std::string &path) const;

	Kind kind = Kind::Null;
	int line = 0;
	std::int64_t integer = 0;
	double fraction = 0.0;
	std::string text;
	std::vector<Json> items;
	std::vector<Member> members;
};

}
