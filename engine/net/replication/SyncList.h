#pragma once

#include <utility>

#include "engine/core/object/Event.h"
#include "engine/net/replication/SyncElement.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "engine/net/wire/RecordList.h"

namespace Talvaro
{

class SyncListBase : public SyncElement
{
protected:
	friend class NetworkIdentity;
	friend class NetworkObjects;

	virtual int ElementCount() const = 0;
	virtual void WriteElement(int index, NetWriter &writer) = 0;
	virtual void WriteChange(ListOperation operation, int index, NetWriter &writer) = 0;
	// Takes one operation, with its value, that came over the network; false when it makes no sense here.
	virtual bool TakeChange(ListOperation operation, int index, NetReader &reader) = 0;
	virtual bool TakeAll(NetReader &reader) = 0;
	virtual void RaiseInitial() = 0;

	void Changed(ListOperation operation, int index); // after a change on this peer

private:
	// One operation: the list's number and the operation in a byte each, the index where there is one, the value.
	void WriteFor(bool isForOwner, NetWriter &writer, ListOperation operation, int elementIndex);
	static bool DiffersForOwner(const NetWriter &writer); // of what was written last
	bool TakeOperation(NetReader &reader);
	void WriteAll(bool isForOwner, NetWriter &writer);
};

// A list whose operations reach the other peers in their order; see NetworkSetup::List for who gets them. Only the
// server's changes are sent. Elements may look different to the owner: see NetWriter::IsForOwner.
template <class T> class SyncList : public RecordList<T>, public SyncListBase
{
public:
	using RecordList<T>::operator=;
	SyncList &operator=(const SyncList &other)
	{
		this->Assign(other.items);
		return *this;
	}

	// On every peer, the writer included, at once: the operation and the index of its element (-1 for Clear). The list
	// may be changed from there.
	Event<ListOperation, int> onOperation;

protected:
	// What Set and Dirty send of an element. A list whose elements carry a running timer sends that alone, and reads it
	// into the element that the receiver holds at this index.
	virtual void SerializeValueForSetOrDirty(int index, NetWriter &writer, const T &value) { writer.Value(value); }
	virtual void DeserializeValueForSetOrDirty(int index, NetReader &reader, T &held) { reader.Value(held); }

private:
	void Changed(ListOperation operation, int index) override
	{
		SyncListBase::Changed(operation, index);
		onOperation(operation, index);
	}

	int ElementCount() const override { return this->Count(); }
	void WriteElement(int index, NetWriter &writer) override
	{
		writer.Value(this->items[static_cast<std::size_t>(index)]);
	}
	void WriteChange(ListOperation operation, int index, NetWriter &writer) override
	{
		if (operation == ListOperation::Add || operation == ListOperation::Insert)
			WriteElement(index, writer);
		else if (operation == ListOperation::Set || operation == ListOperation::Dirty)
			SerializeValueForSetOrDirty(index, writer, this->items[static_cast<std::size_t>(index)]);
	}

	bool TakeChange(ListOperation operation, int index, NetReader &reader) override;
	bool TakeAll(NetReader &reader) override;
	void RaiseInitial() override
	{
		for (int i = 0; i < this->Count(); ++i)
			onOperation(ListOperation::Add, i);
	}
};

template <class T> bool SyncList<T>::TakeChange(ListOperation operation, int index, NetReader &reader)
{
	auto &items = this->items;
	const int count = this->Count();
	switch (operation)
	{
	case ListOperation::Add:
		index = count;
		[[fallthrough]];
	case ListOperation::Insert:
	{
		T value{};
		reader.Value(value);
		if (reader.HasFailed() || index < 0 || index > count)
			return false;
		items.insert(items.begin() + index, std::move(value));
		break;
	}
	case ListOperation::Set:
	case ListOperation::Dirty:
	{
		if (index < 0 || index >= count)
			return false;
		T value = items[static_cast<std::size_t>(index)];
		DeserializeValueForSetOrDirty(index, reader, value);
		if (reader.HasFailed())
			return false;
		items[static_cast<std::size_t>(index)] = std::move(value);
		break;
	}
	case ListOperation::RemoveFirst:
		index = 0;
		[[fallthrough]];
	case ListOperation::RemoveLast:
		if (operation == ListOperation::RemoveLast)
			index = count - 1;
		[[fallthrough]];
	case ListOperation::RemoveAt:
		if (index < 0 || index >= count)
			return false;
		items.erase(items.begin() + index);
		break;
	case ListOperation::Clear:
		index = -1;
		items.clear();
		break;
	default:
		return false;
	}
	onOperation(operation, index);
	return true;
}

template <class T> bool SyncList<T>::TakeAll(NetReader &reader)
{
	std::vector<T> values(static_cast<std::size_t>(reader.Count()));
	for (T &value : values)
		reader.Value(value);
	if (reader.HasFailed())
		return false;
	this->items = std::move(values);
	isWritten = true;
	return true;
}

}
