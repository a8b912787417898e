#pragma once

#include <concepts>
#include <utility>

#include "engine/core/object/Event.h"
#include "engine/net/replication/SyncElement.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

class SyncFieldBase : public SyncElement
{
protected:
	friend class NetworkIdentity;
	friend class NetworkObjects;

	virtual void Write(NetWriter &writer) const = 0;
	enum class Source
	{
		InitialState, // change handlers are raised later
		Server,
		Owner,
		Stale, // skipped: a newer value was already applied
	};
	enum class ReceiveResult
	{
		Applied,
		Ignored,
		Malformed,
	};
	// Reads a replicated value and applies it, depending on its source.
	virtual ReceiveResult Receive(NetReader &reader, Source source) = 0;
	virtual void RaiseInitial() = 0;

	void Changed(); // called after a local write
};

// A replicated value; FieldOptions define who may write it and who receives it. Used like a plain value: isFull = combs
// == maxCombs. On a peer without authority, a write only changes the local copy. A record is always sent as a whole.
template <class T> class SyncField : public SyncFieldBase
{
public:
	SyncField() = default;
	explicit SyncField(T initial) : value(std::move(initial)) {}

	const T &Value() const { return value; }
	operator const T &() const { return value; }
	const T *operator->() const { return &value; }

	SyncField &operator=(const T &newValue)
	{
		Set(newValue);
		return *this;
	}
	SyncField &operator=(const SyncField &other)
	{
		Set(other.value);
		return *this;
	}
	SyncField &operator+=(const T &amount) { return *this = static_cast<T>(value + amount); }
	SyncField &operator-=(const T &amount) { return *this = static_cast<T>(value - amount); }

	void Set(const T &newValue)
	{
		if (!IsValueChanged(newValue))
			return;
		value = newValue;
		Changed();
		RaiseChange(false);
	}

	// Raised on every peer whose copy changes, including the writer. Arguments: whether it is the initial value, and
	// the new value. Initial values are raised after setup, for the fields that were written before.
	Event<bool, const T &> onChange;

protected:
	// An assignment for which this returns false is neither sent nor raised.
	virtual bool IsValueChanged(const T &newValue) const
	{
		if constexpr (std::equality_comparable<T>)
			return !(value == newValue);
		else
			return true;
	}

	virtual void RaiseChange(bool isInitial) { onChange(isInitial, value); }

	// Server: validates a value from the owner's client. A refused value is corrected on the owner.
	virtual bool AcceptsOwnerValue(const T &candidate) const { return true; }

private:
	void Write(NetWriter &writer) const override { writer.Value(value); }
	ReceiveResult Receive(NetReader &reader, Source source) override
	{
		T received{};
		reader.Value(received);
		if (reader.HasFailed())
			return ReceiveResult::Malformed;
		if (source == Source::Stale || (source == Source::Owner && !AcceptsOwnerValue(received)))
			return ReceiveResult::Ignored;
		isWritten = true;
		const bool isRaised = source != Source::InitialState && IsValueChanged(received);
		value = std::move(received);
		if (isRaised)
			RaiseChange(false);
		return ReceiveResult::Applied;
	}
	void RaiseInitial() override { RaiseChange(true); }

	T value{};
};

}
