#pragma once

#include <concepts>
#include <utility>

#include "engine/core/Event.h"
#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"
#include "engine/net/SyncElement.h"

namespace Talvaro
{

class SyncFieldBase : public SyncElement
{
protected:
	friend class NetworkIdentity;

	virtual void Write(NetWriter &writer) const = 0;
	// Takes a value that came over the network; false when it can't be read, and then nothing changes.
	virtual bool Take(NetReader &reader, bool isInitial, bool isApplied) = 0;
	virtual void RaiseInitial() = 0;
	// Server: whether the owner may write now, for fields that owners write at all.
	virtual bool AcceptsOwner() const { return true; }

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
		onChange(false, value);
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

private:
	void Write(NetWriter &writer) const override { writer.Value(value); }
	bool Take(NetReader &reader, bool isInitial, bool isApplied) override
	{
		T taken{};
		reader.Value(taken);
		if (reader.HasFailed())
			return false;
		if (!isApplied)
			return true;
		value = std::move(taken);
		isWritten = true;
		if (!isInitial)
			onChange(false, value);
		return true;
	}
	void RaiseInitial() override { onChange(true, value); }

	T value{};
};

}
