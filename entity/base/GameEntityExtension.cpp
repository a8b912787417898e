#include "entity/base/GameEntityExtension.h"

#include "entity/base/BaseGameEntity.h"

namespace Talvaro::GameEntityExtension
{

namespace
{

const BaseGameEntity *LiveEntity(IGameEntity *entity)
{
	const BaseGameEntity *base = entity ? entity->Entity() : nullptr;
	return base && !base->IsDestroyed() ? base : nullptr;
}

}

ObjectId GetObjectId(IGameEntity *entity)
{
	const BaseGameEntity *base = LiveEntity(entity);
	return base ? base->GetObjectId() : ObjectId();
}

SceneObject *GetSceneObject(IGameEntity *entity)
{
	const BaseGameEntity *base = LiveEntity(entity);
	return base ? &base->Self() : nullptr;
}

}
