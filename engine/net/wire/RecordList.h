#pragma once

#include <cstdint>
#include <initializer_list>
#include <utility>
#include <vector>

namespace Talvaro
{

enum class ListOperation : std::uint8_t
{
	Add,
	Clear,
	Insert,
	RemoveAt,
	Set,   // the element was replaced
	Dirty, // the element was modified in place
	RemoveFirst,
	RemoveLast,
};

// A list of records that reports its changes to a subclass. Replicated objects use the subclass SyncList, saved or sent
// records use it directly, and the same game code works on both.
template <class T> class RecordList
{
public:
	using value_type = T;

	RecordList() = default;
	RecordList(std::initializer_list<T> values) : items(values) {}
	RecordList(const RecordList &other) : items(other.items) {}
	RecordList &operator=(const RecordList &other)
	{
		Assign(other.items);
		return *this;
	}
	virtual ~RecordList() = default;

	int Count() const { return static_cast<int>(items.size()); }
	bool IsEmpty() const { return items.empty(); }
	std::size_t size() const { return items.size(); }
	const std::vector<T> &Items() const { return items; }
	auto begin() const { return items.begin(); }
	auto end() const { return items.end(); }
	const T &operator[](int index) const { return items[static_cast<std::size_t>(index)]; }
	// Mutable access. Call Dirty afterwards, or the change is not reported.
	T &At(int index) { return items[static_cast<std::size_t>(index)]; }

	void Add(T value)
	{
		items.push_back(std::move(value));
		Changed(ListOperation::Add, Count() - 1);
	}
	void Insert(int index, T value)
	{
		items.insert(items.begin() + index, std::move(value));
		Changed(ListOperation::Insert, index);
	}
	void Set(int index, T value)
	{
		At(index) = std::move(value);
		Changed(ListOperation::Set, index);
	}
	void Dirty(int index) { Changed(ListOperation::Dirty, index); }
	void RemoveAt(int index)
	{
		items.erase(items.begin() + index);
		Changed(ListOperation::RemoveAt, index);
	}
	void RemoveFirst()
	{
		items.erase(items.begin());
		Changed(ListOperation::RemoveFirst, 0);
	}
	void RemoveLast()
	{
		items.pop_back();
		Changed(ListOperation::RemoveLast, Count());
	}
	void Clear()
	{
		items.clear();
		Changed(ListOperation::Clear, -1);
	}
	// Reported as a Clear and one Add per element.
	void Assign(std::vector<T> values)
	{
		const bool wasAssigning = std::exchange(isAssigning, true);
		Clear();
		for (T &value : values)
			Add(std::move(value));
		isAssigning = wasAssigning;
	}

	// False where missing elements are still to come, so that adding them here would duplicate them: on a client's
	// replica, and in the handlers that Assign raises.
	virtual bool IsComplete() const { return !isAssigning; }

protected:
	// Called after each operation with the index of the affected element.
	virtual void Changed(ListOperation operation, int index) {}

	std::vector<T> items;

private:
	bool isAssigning = false;
};

}
