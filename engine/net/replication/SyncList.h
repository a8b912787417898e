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
	// Reads and applies one replicated operation. Returns false if it is malformed or out of range.
	virtual bool ReceiveChange(ListOperation operation, int index, NetReader &reader) = 0;
	virtual bool ReceiveAll(NetReader &reader) = 0;
	// Raises Add for every element, after a Clear if the handlers have seen earlier contents.
	virtual void RaiseInitial(bool isReplacement) = 0;

	void Changed(ListOperation operation, int index); // called after a local change

private:
	// Encoding: list index (byte), operation (byte), then element index and value where the operation has them.
	void WriteOperation(bool isForOwner, NetWriter &writer, ListOperation operation, int elementIndex);
	static bool DiffersForOwner(const NetWriter &writer); // refers to the last operation written
	bool ReceiveOperation(NetReader &reader);
	void WriteAll(bool isForOwner, NetWriter &writer);
};

// A list that is replicated as an ordered sequence of operations; ListOptions define who receives it. Only the server's
// changes are sent. Elements may have owner-only parts: see NetWriter::IsForOwner.
template <class T> class SyncList : public RecordList<T>, public SyncListBase
{
public:
	using RecordList<T>::operator=;
	SyncList &operator=(const SyncList &other)
	{
		this->Assign(other.items);
		return *this;
	}

	bool IsComplete() const override { return RecordList<T>::IsComplete() && !IsReplica(); }

	// Raised immediately on every peer, including the writer, with the operation and the element's index (-1 for
	// Clear). Handlers may modify the list.
	Event<ListOperation, int> onOperation;

protected:
	// The encoding of an element for Set and Dirty. Override both to send a partial update, such as a timer alone, and
	// merge it into the receiver's current element.
	virtual void SerializeValueForSetOrDirty(int index, NetWriter &writer, const T &value) { writer.Value(value); }
	virtual void DeserializeValueForSetOrDirty(int index, NetReader &reader, T &current) { reader.Value(current); }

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

	bool ReceiveChange(ListOperation operation, int index, NetReader &reader) override;
	bool ReceiveAll(NetReader &reader) override;
	void RaiseInitial(bool isReplacement) override
	{
		if (isReplacement)
			onOperation(ListOperation::Clear, -1);
		for (int i = 0; i < this->Count(); ++i)
			onOperation(ListOperation::Add, i);
	}
};

template <class T> bool SyncList<T>::ReceiveChange(ListOperation operation, int index, NetReader &reader)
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

template <class T> bool SyncList<T>::ReceiveAll(NetReader &reader)
{
	std::vector<T> values(static_cast<std::size_t>(reader.ReadCount()));
	for (T &value : values)
		reader.Value(value);
	if (reader.HasFailed())
		return false;
	this->items = std::move(values);
	isWritten = true;
	return true;
}

}
