#pragma once

#include "character/inventory/EquipWeapons.h"
#include "character/records/Records.h"

// Deep copy helpers for character records.
namespace Talvaro
{

// The Empty sentinel is returned as is, to preserve its identity.
template <class T> Shared<T> CopyRecord(const Shared<T> &record)
{
	return IsEmpty(record) ? record : std::make_shared<T>(*record);
}

inline Shared<EquipWeapons> CopyRecord(const Shared<EquipWeapons> &set)
{
	auto copy = std::make_shared<EquipWeapons>();
	copy->rightHand = CopyRecord(set->rightHand);
	copy->leftHand = CopyRecord(set->leftHand);
	return copy;
}

template <class T> void CopyRecords(const Records<T> &from, Records<T> &to)
{
	std::vector<Shared<T>> copies;
	copies.reserve(static_cast<std::size_t>(from.Count()));
	for (const Shared<T> &record : from)
		copies.push_back(CopyRecord(record));
	to.Assign(std::move(copies));
}

}
