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
		FirstState, // its handlers are raised later
		Server,
		Owner,
		Stale, // read, but not taken: a newer value is here
	};
	enum class Taken
	{
		Yes,
		No,
		Unreadable,
	};
	// A value that came over the network.
	virtual Taken Take(NetReader &reader, Source source) = 0;
	virtual void RaiseInitial() = 0;

	void Changed(); // after a write on this peer
};

// A value that reaches the other peers when it is written; see NetworkSetup::Field for who writes and who gets it.
// Read and written like a plain value: isFull = combs == maxCombs. On a peer without the right to write it, a write
// changes the local copy only. A record is written as a whole.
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
	SyncField &operator+=(const T &more) { return *this = static_cast<T>(value + more); }
	SyncField &operator-=(const T &less) { return *this = static_cast<T>(value - less); }

	void Set(const T &newValue)
	{
		if (!IsValueChanged(newValue))
			return;
		value = newValue;
		Changed();
		Raise(false);
	}

	// On every peer whose copy changes, the writer's included: whether it is the first value, and the new one. First
	// values are raised once the object is set up, for fields that were written before.
	Event<bool, const T &> onChange;

protected:
	// An assignment that is no change is neither sent nor raised.
	virtual bool IsValueChanged(const T &newValue) const
	{
		if constexpr (std::equality_comparable<T>)
			return !(value == newValue);
		else
			return true;
	}

	virtual void Raise(bool isInitial) { onChange(isInitial, value); }

	// Server: whether it takes this value from the owner's client, for fields that owners write at all.
	virtual bool AcceptsOwner(const T &offered) const { return true; }

private:
	void Write(NetWriter &writer) const override { writer.Value(value); }
	Taken Take(NetReader &reader, Source source) override
	{
		T taken{};
		reader.Value(taken);
		if (reader.HasFailed())
			return Taken::Unreadable;
		if (source == Source::Stale || (source == Source::Owner && !AcceptsOwner(taken)))
			return Taken::No;
		isWritten = true;
		const bool isRaised = source != Source::FirstState && IsValueChanged(taken);
		value = std::move(taken);
		if (isRaised)
			Raise(false);
		return Taken::Yes;
	}
	void RaiseInitial() override { Raise(true); }

	T value{};
};

}
