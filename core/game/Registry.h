#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

namespace Talvaro
{

// An insertion-ordered hash map of game data: dense entries, indexed by an open-addressing table with linear probing.
// The first value added under a key wins.
template <class Key, class Value> class Registry
{
public:
	using Entry = std::pair<Key, Value>;

	// Returns a default-constructed value (null) if the key is missing.
	Value Find(const Key &key) const
	{
		const auto *entry = FindEntry(key);
		return entry ? entry->second : Value{};
	}
	bool Contains(const Key &key) const { return FindEntry(key) != nullptr; }

	// Returns false if the key already exists.
	bool Add(const Key &key, Value value)
	{
		if (Contains(key))
			return false;
		entries.emplace_back(key, std::move(value));
		if (entries.size() * 4 > slots.size())
			Grow();
		else
			InsertSlot(entries.size() - 1);
		return true;
	}
	// Inserts a default-constructed value if the key is missing.
	Value &operator[](const Key &key)
	{
		Add(key, Value{});
		return const_cast<Entry *>(FindEntry(key))->second;
	}

	void Clear()
	{
		entries.clear();
		slots.clear();
	}
	std::size_t Count() const { return entries.size(); }
	bool IsEmpty() const { return entries.empty(); }
	auto begin() const { return entries.begin(); }
	auto end() const { return entries.end(); }

private:
	static constexpr std::uint32_t EmptyIndex = 0xFFFFFFFF;

	// Slots carry a tag, so that probing doesn't touch the entries of other keys.
	struct Slot
	{
		std::conditional_t<std::is_integral_v<Key>, Key, std::size_t> tag; // the key, or its hash
		std::uint32_t index = EmptyIndex;
	};

	static auto TagOf(const Key &key)
	{
		if constexpr (std::is_integral_v<Key>)
			return key;
		else
			return std::hash<Key>()(key);
	}

	// Fibonacci hashing.
	static std::size_t Hash(std::uint64_t tag) { return tag * 0x9E3779B97F4A7C15u >> 32; }

	// The load factor is at most 1/4, which keeps probe sequences short.
	const Entry *FindEntry(const Key &key) const
	{
		if (slots.empty())
			return nullptr;
		const std::size_t mask = slots.size() - 1;
		const auto tag = TagOf(key);
		for (std::size_t i = Hash(tag) & mask; slots[i].index != EmptyIndex; i = (i + 1) & mask)
			if (slots[i].tag == tag && (std::is_integral_v<Key> || entries[slots[i].index].first == key))
				return &entries[slots[i].index];
		return nullptr;
	}
	void InsertSlot(std::size_t index)
	{
		const std::size_t mask = slots.size() - 1;
		const auto tag = TagOf(entries[index].first);
		std::size_t i = Hash(tag) & mask;
		while (slots[i].index != EmptyIndex)
			i = (i + 1) & mask;
		slots[i] = {tag, static_cast<std::uint32_t>(index)};
	}
	void Grow()
	{
		slots.assign(slots.empty() ? 16 : slots.size() * 2, Slot{});
		for (std::size_t i = 0; i < entries.size(); ++i)
			InsertSlot(i);
	}

	std::vector<Entry> entries;
	std::vector<Slot> slots; // size is a power of two
};

}
