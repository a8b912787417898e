#pragma once

#include <cstdint>

namespace Talvaro
{

// Who decides where an entity goes.
enum class MovementSecure : std::uint8_t
{
	NotSecure,           // its owner's client; the server takes what that sends
	ServerAuthoritative, // the server; the owner's client sends what it wants
};

}
