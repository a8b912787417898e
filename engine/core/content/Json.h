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

// A JSON value with its source line, for error messages. Integers and floats stay distinct and members keep their
// order. nlohmann-json does the parsing and writing; this class keeps its heavy header out of ours.
class Json
{
public:
	enum class Kind
	{
		Null,
		Bool,
		Integer,
		Float,
		String,
		Array,
		Object,
	};
	using Member = std::pair<std::string, Json>;

	Json() = default;
	Json(bool value) : kind(Kind::Bool), integer(value) {}
	Json(int value) : kind(Kind::Integer), integer(value) {}
	Json(std::int64_t value) : kind(Kind::Integer), integer(value) {}
	Json(double value) : kind(Kind::Float), floating(value) {}
	Json(std::string value) : kind(Kind::String), text(std::move(value)) {}
	Json(const char *value) : kind(Kind::String), text(value) {}
	static Json Array(std::vector<Json> items);
	static Json Object(std::vector<Member> members);

	// Rejects duplicate keys, nesting deeper than 64 levels and trailing input. The failure names the line.
	static Result<Json> Parse(std::string_view text);
	// Compact, or pretty-printed with `indent`. Invalid UTF-8 is written as U+FFFD, NaN and infinity as null.
	std::string ToString(bool indent = false) const;

	Kind GetKind() const { return kind; }
	bool IsNull() const { return kind == Kind::Null; }
	bool IsBool() const { return kind == Kind::Bool; }
	bool IsInteger() const { return kind == Kind::Integer; }
	bool IsNumber() const { return kind == Kind::Integer || kind == Kind::Float; }
	bool IsString() const { return kind == Kind::String; }
	bool IsArray() const { return kind == Kind::Array; }
	bool IsObject() const { return kind == Kind::Object; }
	std::string_view KindName() const; // for messages: "a string", "an array"

	// Each returns zero or an empty value if the kind does not match.
	bool AsBool() const { return kind == Kind::Bool && integer != 0; }
	std::int64_t AsInteger() const { return kind == Kind::Integer ? integer : 0; }
	double AsNumber() const { return kind == Kind::Integer ? static_cast<double>(integer) : floating; }
	const std::string &AsString() const { return text; }
	const std::vector<Json> &Items() const { return items; }
	const std::vector<Member> &Members() const { return members; }
	const Json *Find(std::string_view key) const;

	int Line() const { return line; } // 1-based; 0 for values created in code

	// The path of the nested value `inner`, such as "components.Bell.tone[2]". Empty if it is not part of this value.
	std::string PathOf(const Json &inner) const;

private:
	friend class JsonReader;
	bool FindPath(const Json &inner, std::string &path) const;

	Kind kind = Kind::Null;
	int line = 0;
	std::int64_t integer = 0;
	double floating = 0.0;
	std::string text;
	std::vector<Json> items;
	std::vector<Member> members;
};

}
