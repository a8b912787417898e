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
		if (entries.size() * 2 > places.size())
			Rebuild();
		else
			Place(entries.size() - 1);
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

	static std::size_t Hash(const Key &key)
	{
		if constexpr (std::is_integral_v<Key>)
			return (static_cast<std::uint64_t>(static_cast<std::uint32_t>(key)) * 0x9E3779B97F4A7C15u) >> 32;
		else
			return std::hash<Key>()(key);
	}

	// At most half of the places are taken, so a search ends soon.
	const Entry *FindEntry(const Key &key) const
	{
		if (places.empty())
			return nullptr;
		const std::size_t mask = places.size() - 1;
		for (std::size_t i = Hash(key) & mask; places[i] != none; i = (i + 1) & mask)
			if (entries[places[i]].first == key)
				return &entries[places[i]];
		return nullptr;
	}
	void Place(std::size_t index)
	{
		const std::size_t mask = places.size() - 1;
		std::size_t i = Hash(entries[index].first) & mask;
		while (places[i] != none)
			i = (i + 1) & mask;
		places[i] = static_cast<std::uint32_t>(index);
	}
	void Rebuild()
	{
		places.assign(places.empty() ? 16 : places.size() * 2, none);
		for (std::size_t i = 0; i < entries.size(); ++i)
			Place(i);
	}

	std::vector<Entry> entries;
	std::vector<std::uint32_t> places; // indexes of entries by hash
};

}
