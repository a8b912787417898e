#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// The movement calls from an owner's client to the server. Each kind is throttled on its own.
enum class MovementInput : std::uint8_t
{
	Keys,
	Destination, // a clicked position, or a stop
	Look,
	Direction2D,
	State,
	Posture,
	Count,
};

// A call's arguments, in a form that can be compared.
struct InputValue
{
	int discrete = 0; // any change is a press or a release
	Vector3 analog =
		Zero; // changes steadily; a jump of more than half a unit between two calls is a press or a release

	bool operator==(const InputValue &) const = default;
};

// Keeps the calls that controllers make in every frame off the network. A press or a release is sent at once, a
// steadily changing value at most 20 times a second, an unchanged one every 0.1 s. The last value is always sent.
class InputThrottle
{
public:
	// `send` makes the remote call: now, in a later Update or Flush, or never if a later value replaces it.
	void Submit(MovementInput input, const InputValue &value, double now, std::function<void()> send);
	// Sends the deferred calls that are due.
	void Update(double now);
	// Sends all deferred calls, so that the server knows where the entity faces before an attack arrives. Returns false
	// and does nothing within such a call.
	bool Flush(double now);

private:
	struct Slot
	{
		std::optional<InputValue> sent;
		InputValue latest;
		double sentTime = 0.0;
		std::function<void()> deferred;
	};

	void Send(Slot &slot, double now);

	std::array<Slot, static_cast<std::size_t>(MovementInput::Count)> slots;
	bool isSending = false;
};

}
