#include "entity/movement/InputThrottle.h"

#include <utility>

namespace Talvaro
{

namespace
{

// In seconds, less a margin for rounding: three frames at 60 per second make one interval.
constexpr double changedInputInterval = 0.05 - 1e-6, unchangedInputInterval = 0.1 - 1e-6;
constexpr float maxSteadyInputChange = 0.5f;

}

void InputThrottle::Submit(MovementInput input, const InputValue &value, double now, std::function<void()> send)
{
	Slot &slot = slots[static_cast<std::size_t>(input)];
	const InputValue previous = std::exchange(slot.latest, value);
	const bool isEdge = !slot.sent || value.discrete != previous.discrete ||
						Distance(value.analog, previous.analog) > maxSteadyInputChange;
	const bool isChanged = slot.sent != value;
	slot.deferred = std::move(send);
	if (isEdge || now - slot.sentTime >= (isChanged ? changedInputInterval : unchangedInputInterval))
		Send(slot, now);
	else if (!isChanged)
		slot.deferred = nullptr;
}

void InputThrottle::Update(double now)
{
	for (Slot &slot : slots)
		if (slot.deferred && now - slot.sentTime >= changedInputInterval)
			Send(slot, now);
}

bool InputThrottle::Flush(double now)
{
	if (isSending)
		return false;
	for (Slot &slot : slots)
		if (slot.deferred)
			Send(slot, now);
	return true;
}

void InputThrottle::Send(Slot &slot, double now)
{
	slot.sent = slot.latest;
	slot.sentTime = now;
	isSending = true;
	std::exchange(slot.deferred, nullptr)();
	isSending = false;
}

}
