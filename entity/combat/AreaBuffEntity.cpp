#include "entity/combat/AreaBuffEntity.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void AreaBuffEntity::Describe(ClassInfo<AreaBuffEntity> &c)
{
	c.Base<BaseBuffEntity>();
}

void AreaBuffEntity::Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level, float areaDuration,
						   float interval)
{
	Setup(applier, usedSkill, level);
	applyDuration = interval;
	PushBack(areaDuration);
}

void AreaBuffEntity::OnStart()
{
	lastAppliedTime = App().clock.UnscaledTime();
}

void AreaBuffEntity::OnUpdate()
{
	const double now = App().clock.UnscaledTime();
	if (now - lastAppliedTime < applyDuration)
		return;
	lastAppliedTime = now;
	receivingBuffCharacters.ForEachEntity([this](ICharacterEntity &target) { ApplyBuffTo(target); });
}

void AreaBuffEntity::OnTriggerEnter(const TriggerEvent &event)
{
	if (auto *target = event.object ? event.object->Get<ICharacterEntity>() : nullptr)
		receivingBuffCharacters.Add(event.other, *target);
}

void AreaBuffEntity::OnTriggerExit(const TriggerEvent &event)
{
	receivingBuffCharacters.Remove(event.other);
}

void AreaBuffEntity::OnPushBack()
{
	receivingBuffCharacters.Clear();
	BaseBuffEntity::OnPushBack();
}

}
