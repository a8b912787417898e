#pragma once

#include <type_traits>

#include "engine/net/replication/SyncField.h"

namespace Talvaro
{

// A synced field that also raises an event of its entity, after its own. This costs a pointer where a listener takes
// 150 bytes, and a map has tens of thousands of characters.
template <class T> class EventField : public SyncField<T>
{
public:
	using Argument = std::conditional_t<std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof(void *), T, const T &>;

	EventField() = default;
	EventField &operator=(const T &value)
	{
		this->Set(value);
		return *this;
	}
	EventField &operator=(const EventField &other) { return *this = other.Value(); }

	void ForwardTo(Event<Argument> &value) { event = &value; }

private:
	void RaiseChange(bool isInitial) override
	{
		SyncField<T>::RaiseChange(isInitial);
		if (event)
			(*event)(this->Value());
	}

	Event<Argument> *event = nullptr;
};

}
