#pragma once

#include <stdexcept>
#include <string>

namespace Talvaro::MMO
{

// Why a database could not do what it was asked for.
class DatabaseError : public std::runtime_error
{
public:
	enum class Kind
	{
		Other,
		Duplicate, // a key that another row has
		Conflict,  // given up for another transaction's sake: all of this one is undone and may be tried again
		Lost,      // the connection is gone
	};

	explicit DatabaseError(const std::string &message, Kind kind = Kind::Other)
		: std::runtime_error(message), kind(kind)
	{
	}

	const Kind kind;
};

}
