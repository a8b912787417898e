#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

namespace Talvaro
{

// A small insertion-ordered flat map of amounts by attribute, damage element, skill or item. Lookup is a linear search,
// which suits the few entries that a character has. Clear keeps the capacity.
template <class Key, class Value> class AmountMap
{
public:
	using Entry = std::pair<Key *, Value>;

	bool IsEmpty() const { return entries.empty(); }
	std::size_t Count() const { return entries.size(); }
	void Clear() { entries.clear(); }

	const Value *Find(const Key *key) const
	{
		for (const Entry &entry : entries)
			if (entry.first == key)
				return &entry.second;
		return nullptr;
	}
	Value *Find(const Key *key) { return const_cast<Value *>(std::as_const(*this).Find(key)); }
	bool Contains(const Key *key) const { return Find(key) != nullptr; }

	// Returns zero if the key is missing.
	Value Get(const Key *key) const
	{
		const Value *found = Find(key);
		return found ? *found : Value{};
	}

	// Inserts zero if the key is missing.
	Value &operator[](Key *key)
	{
		if (Value *found = Find(key))
			return *found;
		return entries.emplace_back(key, Value{}).second;
	}

	template <class F> void RemoveIf(F &&matches) { std::erase_if(entries, matches); }

	auto begin() const { return entries.begin(); }
	auto end() const { return entries.end(); }
	auto begin() { return entries.begin(); }
	auto end() { return entries.end(); }

	bool operator==(const AmountMap &) const = default;

private:
	std::vector<Entry> entries;
};

class Attribute;
class BaseItem;
class BaseSkill;
class DamageElement;
struct MinMaxFloat;

using AttributeAmounts = AmountMap<Attribute, float>;
using DamageAmounts = AmountMap<DamageElement, MinMaxFloat>;
using ElementAmounts = AmountMap<DamageElement, float>; // resistances, armors, rates of the weapon's damage
using SkillLevels = AmountMap<BaseSkill, short>;
using ItemAmounts = AmountMap<BaseItem, short>;

}
