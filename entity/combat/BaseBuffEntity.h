#pragma once

#include <cstdint>

#include "entity/combat/BasePooledEntity.h"

namespace Talvaro
{

class ICharacterEntity;

// A pooled object that gives a skill's buff to the characters it touches.
class BaseBuffEntity : public BasePooledEntity
{
public:
	static void Describe(ClassInfo<BaseBuffEntity> &c);

	bool applyBuffToEveryone = false; // otherwise only to allies of the applier

	virtual void Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level);
	virtual void ApplyBuffTo(ICharacterEntity &target); // takes effect on the server only

private:
	Ref<ICharacterEntity> buffApplier;
};

}
