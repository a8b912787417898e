#pragma once

#include <cstdint>

namespace Talvaro
{

// Which peer has authority over an entity's movement.
enum class MovementSecure : std::uint8_t
{
	NotSecure,           // the owning client; the server accepts the transform it sends
	ServerAuthoritative, // the server; the owning client sends only its input
};

}
