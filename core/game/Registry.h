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

// Game data by key. The first one registered under a key stays; entries keep the order of registration.
template <class Key, class Value> class Registry
{
public:
	using Entry = std::pair<Key, Value>;

	// The value, or an empty one (no item, no skill, no template).
	Value Find(const Key &key) const
	{
		const auto *entry = FindEntry(key);
		return entry ? entry->second : Value{};
	}
	bool TryGetValue(const Key &key, Value &value) const
	{
		const auto *entry = FindEntry(key);
		if (entry)
			value = entry->second;
		return entry != nullptr;
	}
	bool Contains(const Key &key) const { return FindEntry(key) != nullptr; }

	// False when the key is taken.
	bool Add(const Key &key, Value value)
	{
		if (Contains(key))
			return false;
		entries.emplace_back(key, std::move(value));
		if (entries.size() * 4 > places.size())
			Rebuild();
		else
			Put(entries.size() - 1);
		return true;
	}
	// The value under this key, which begins empty.
	Value &operator[](const Key &key)
	{
		Add(key, Value{});
		return const_cast<Entry *>(FindEntry(key))->second;
	}

	void Clear()
	{
		entries.clear();
		places.clear();
	}
	std::size_t Count() const { return entries.size(); }
	bool IsEmpty() const { return entries.empty(); }
	auto begin() const { return entries.begin(); }
	auto end() const { return entries.end(); }

private:
	static constexpr std::uint32_t none = 0xFFFFFFFF;

	// The key stands in the table too, so that a search reads the entry that it wants and no other.
	struct Place
	{
		std::conditional_t<std::is_integral_v<Key>, Key, std::size_t> mark; // the key, or its hash
		std::uint32_t index = none;
	};

	static auto MarkOf(const Key &key)
	{
		if constexpr (std::is_integral_v<Key>)
			return key;
		else
			return std::hash<Key>()(key);
	}

	static std::size_t Hash(std::uint64_t mark) { return mark * 0x9E3779B97F4A7C15u >> 32; }

	// At most a quarter of the places is taken, so a search ends soon.
	const Entry *FindEntry(const Key &key) const
	{
		if (places.empty())
			return nullptr;
		const std::size_t mask = places.size() - 1;
		const auto mark = MarkOf(key);
		for (std::size_t i = Hash(mark) & mask; places[i].index != none; i = (i + 1) & mask)
			if (places[i].mark == mark && (std::is_integral_v<Key> || entries[places[i].index].first == key))
				return &entries[places[i].index];
		return nullptr;
	}
	void Put(std::size_t index)
	{
		const std::size_t mask = places.size() - 1;
		const auto mark = MarkOf(entries[index].first);
		std::size_t i = Hash(mark) & mask;
		while (places[i].index != none)
			i = (i + 1) & mask;
		places[i] = {mark, static_cast<std::uint32_t>(index)};
	}
	void Rebuild()
	{
		places.assign(places.empty() ? 16 : places.size() * 2, Place{});
		for (std::size_t i = 0; i < entries.size(); ++i)
			Put(i);
	}

	std::vector<Entry> entries;
	std::vector<Place> places; // by hash
};

}
