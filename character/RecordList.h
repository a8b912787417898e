#pragma once

#include <utility>
#include <vector>

#include "character/Shared.h"

namespace Talvaro
{

// An ordered list of shared records, whose place in it is a slot number to players and to the network. The operations
// on characters work on any such list: a plain one (Records) or one that is synced to other peers. Who changes a record
// in place writes it back with Set, or nobody hears of it.
template <class T> class RecordList
{
public:
	using Entry = Shared<T>;

	virtual ~RecordList() = default;

	int Count() const { return static_cast<int>(entries->size()); }
	bool IsEmpty() const { return entries->empty(); }
	const Entry &operator[](int index) const { return (*entries)[static_cast<std::size_t>(index)]; }
	auto begin() const { return entries->begin(); }
	auto end() const { return entries->end(); }
	const std::vector<Entry> &Entries() const { return *entries; }

	virtual void Add(Entry record) = 0;
	virtual void Insert(int index, Entry record) = 0;
	virtual void Set(int index, Entry record) = 0;
	virtual void RemoveAt(int index) = 0;
	virtual void Clear() = 0;

	// Clears the list and adds the records one by one. Takes a copy, so a list may be given its own entries.
	void Assign(std::vector<Entry> records)
	{
		Clear();
		for (Entry &record : records)
			Add(std::move(record));
	}

protected:
	explicit RecordList(const std::vector<Entry> &source) : entries(&source) {}
	RecordList(const RecordList &) = delete;
	RecordList &operator=(const RecordList &) = delete;

private:
	const std::vector<Entry> *entries;
};

// A list that nobody else sees.
template <class T> class Records : public RecordList<T>
{
public:
	using typename RecordList<T>::Entry;

	Records() : RecordList<T>(own) {}
	Records(std::vector<Entry> records) : RecordList<T>(own), own(std::move(records)) {}
	Records(const Records &other) : RecordList<T>(own), own(other.own) {}
	Records &operator=(const Records &other)
	{
		own = other.own;
		Changed();
		return *this;
	}

	void Add(Entry record) override
	{
		own.push_back(std::move(record));
		Changed();
	}
	void Insert(int index, Entry record) override
	{
		own.insert(own.begin() + index, std::move(record));
		Changed();
	}
	void Set(int index, Entry record) override
	{
		own[static_cast<std::size_t>(index)] = std::move(record);
		Changed();
	}
	void RemoveAt(int index) override
	{
		own.erase(own.begin() + index);
		Changed();
	}
	void Clear() override
	{
		own.clear();
		Changed();
	}

protected:
	virtual void Changed() {}

private:
	std::vector<Entry> own;
};

}
