#pragma once

#include <algorithm>
#include <vector>

#include "core/contracts/IGameEntity.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/combat/DamagePayload.h"

namespace Talvaro
{

// A pooled trigger volume that applies its effect to everything inside it at an interval. `Base` is the pooled entity
// with the effect, `Target` what it affects.
template <class Base, class Target> class AreaEntity : public Base, public TriggerListener
{
public:
	void OnUpdate() override
	{
		if (this->App().clock.Time() < nextPulseTime || nextPulseTime > endTime)
			return;
		nextPulseTime += applyDuration; // not from now: the number of pulses would depend on the frame rate
		// Visits each entity once, through its collider that entered first. The effect may change the members.
		std::vector<const BaseGameEntity *> visited;
		for (const Member &member : std::vector<Member>(members))
		{
			Target *target = member.target;
			if (!target || std::ranges::find(visited, target->Entity()) != visited.end())
				continue;
			visited.push_back(target->Entity());
			ApplyTo(*target);
		}
	}
	void OnTriggerEnter(const TriggerEvent &event) override
	{
		auto *target = event.object ? event.object->template Get<Target>() : nullptr;
		if (target && CanEnter(*target, *event.object))
			members.push_back({event.other, target});
	}
	void OnTriggerExit(const TriggerEvent &event) override
	{
		// One entry at a time: an area made of several triggers reports a collider once for each.
		if (const auto left = std::ranges::find(members, event.other, &Member::collider); left != members.end())
			members.erase(left);
	}
	LayerMask TriggerLayers() const override { return ~NonCombatLayers; }

protected:
	virtual void ApplyTo(Target &target) = 0;
	virtual bool CanEnter(Target &target, const SceneObject &object) const { return true; }

	// Starts a use of the pooled instance. All times are in seconds.
	void Begin(float areaDuration, float interval, double firstPulseDelay)
	{
		applyDuration = interval;
		constexpr double roundingError = 0.001;
		nextPulseTime = this->App().clock.Time() + firstPulseDelay;
		endTime = this->App().clock.Time() + areaDuration + roundingError;
		this->PushBack(areaDuration);
	}
	void OnPushBack() override
	{
		members.clear();
		Base::OnPushBack();
	}

private:
	// Tracked per collider, so that an entity leaves only with its last one.
	struct Member
	{
		Ref<Collider> collider;
		Ref<Target> target;
	};

	std::vector<Member> members;
	float applyDuration = 0.0f; // seconds between pulses
	double nextPulseTime = 0.0, endTime = 0.0;
};

}
