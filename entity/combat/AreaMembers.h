#pragma once

#include <algorithm>
#include <vector>

#include "core/contracts/IGameEntity.h"
#include "engine/physics/collision/Collider.h"

namespace Talvaro
{

// The targets inside a trigger volume, tracked per collider so that an entity leaves only with its last one.
template <class T> class AreaMembers
{
public:
	void Add(const Ref<Collider> &collider, T &target) { members.push_back({collider, &target}); }
	void Remove(const Ref<Collider> &collider)
	{
		// One entry at a time: an area made of several triggers reports a collider once for each.
		const auto found = std::find_if(members.begin(), members.end(),
										[&](const Member &member) { return member.collider == collider; });
		if (found != members.end())
			members.erase(found);
	}
	void Clear() { members.clear(); }

	// Visits each entity once, through its collider that entered first. `visit` may change the members.
	template <class F> void ForEachEntity(F &&visit) const
	{
		std::vector<const BaseGameEntity *> visited;
		for (const Member &member : std::vector<Member>(members))
		{
			T *target = member.target;
			if (!target || std::find(visited.begin(), visited.end(), target->Entity()) != visited.end())
				continue;
			visited.push_back(target->Entity());
			visit(*target);
		}
	}

private:
	struct Member
	{
		Ref<Collider> collider;
		Ref<T> target;
	};

	std::vector<Member> members;
};

}
