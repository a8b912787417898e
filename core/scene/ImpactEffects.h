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

// Impact effects, selected by the tag of the object that was hit.
class ImpactEffects : public Asset
{
public:
	static void Describe(ClassInfo<ImpactEffects> &c);

	Ref<PoolDescriptor> defaultEffect; // template
	std::vector<ImpactEffect> effects;

	// Returns the last effect listed for the tag, or the default effect.
	PoolDescriptor *TryGetEffect(std::string_view tag) const;
	void PrepareRelatesData() const;
};

}
