#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

// Looks up a model's animation sets by the data id of their weapon type or skill. A set names its asset with Data().
// The table is built on first use and lives with the model; of two sets for one asset the later one wins.
template <class TWeaponAnims, class TSkillAnims> class BaseCharacterModelWithCacheAnims : public BaseCharacterModel
{
public:
	const TWeaponAnims *FindWeaponAnims(int dataId) const { return Find(weaponIndices, GetWeaponAnims(), dataId); }
	const TSkillAnims *FindSkillAnims(int dataId) const { return Find(skillIndices, GetSkillAnims(), dataId); }

protected:
	virtual const std::vector<TWeaponAnims> &GetWeaponAnims() const = 0;
	virtual const std::vector<TSkillAnims> &GetSkillAnims() const = 0;

private:
	using Indices = std::optional<std::unordered_map<int, std::size_t>>;

	template <class T> static const T *Find(Indices &indices, const std::vector<T> &sets, int dataId)
	{
		if (!indices)
		{
			indices.emplace();
			for (std::size_t i = 0; i < sets.size(); ++i)
				if (sets[i].Data())
					(*indices)[sets[i].Data()->DataId()] = i;
		}
		const auto found = indices->find(dataId);
		return found != indices->end() && found->second < sets.size() ? &sets[found->second] : nullptr;
	}

	mutable Indices weaponIndices, skillIndices;
};

}
