#pragma once

#include <string_view>
#include <vector>

#include "core/scene/ObjectTag.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class PoolDescriptor;

struct ImpactEffect
{
	ObjectTag tag;
	Ref<PoolDescriptor> effect; // template
	static void Describe(ClassInfo<ImpactEffect> &c);
};

// What is shown where a shot hits, by the tag of what it hits.
class ImpactEffects : public Asset
{
public:
	static void Describe(ClassInfo<ImpactEffects> &c);

	Ref<PoolDescriptor> defaultEffect; // template
	std::vector<ImpactEffect> effects;

	// The last one for the tag, or the default one.
	PoolDescriptor *TryGetEffect(std::string_view tag) const;
	void PrepareRelatesData() const;
};

}
